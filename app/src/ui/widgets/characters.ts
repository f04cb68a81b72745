// Which presses of keys type a character.

export const isMac = (): boolean => navigator.platform.startsWith('Mac')

const hasCharacter = ({ key }: KeyboardEvent): boolean => [...key].length === 1

/**
 * Whether a character is typed with a third level of the keyboard: AltGr, which some systems report as Ctrl
 * and Alt, or Option on a Mac. "@", "€" and "[" are typed so on many keyboards.
 */
export const isThirdLevel = (event: KeyboardEvent): boolean =>
  hasCharacter(event) &&
  (event.getModifierState('AltGraph') || (event.altKey && !event.ctrlKey && !event.metaKey && isMac()))

/** Whether a press types a character, and is no shortcut. */
export const isCharacter = (event: KeyboardEvent): boolean =>
  isThirdLevel(event) || (hasCharacter(event) && !(event.ctrlKey || event.altKey || event.metaKey))
