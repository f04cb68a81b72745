// Sentences that several features say.

/** The question before data is replaced that the user may not have thought of. */
export const OCCUPIED = "There's already data here. Do you want to replace it?"

/** Comparisons as dialogs offer them, each with its name in rules. */
export const COMPARISONS = [
  ['between', 'between'],
  ['notBetween', 'not between'],
  ['eq', 'equal to'],
  ['ne', 'not equal to'],
  ['gt', 'greater than'],
  ['lt', 'less than'],
  ['ge', 'greater than or equal to'],
  ['le', 'less than or equal to'],
] as const

export const TABLES_MEET = "These cells can't be moved, because a table would come to lie on another one."

/** Only what shows is moved, and would cover itself. */
export const HIDDEN_OVERLAP =
  'The cells would come to lie on each other, because some rows are hidden. Move them somewhere else.'
