// Names made of the labels that stand beside cells.

/** A label with "_" for every character that a name can't hold; names begin with no digit. */
export const nameFromLabel = (label: string): string =>
  label.replace(/[^\p{L}\p{M}\p{N}_.]/gu, '_').replace(/^(?=\p{N})/u, '_')
