// The tabs that are there only while something is selected that they are about. Features bring their own.
import type { RibbonTab } from './items.ts'

const added: RibbonTab[] = []

/** Adds contextual tabs behind those that are there. */
export const addContextTabs = (tabs: readonly RibbonTab[]): void => void added.push(...tabs)

export const contextTabs = (): readonly RibbonTab[] => added
