// Sentences that several features say.

/** The question before data is replaced that the user may not have thought of. */
export const OCCUPIED = "There's already data here. Do you want to replace it?"
