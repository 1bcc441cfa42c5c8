/** What signers have written stands in its field, in the signed PDF and on the screen, in the first of these sizes that holds all of it. In points. */
export const ENTRY_SIZES = [11, 10, 9, 8, 7, 6, 5]
/** The height of a line, as a share of its size. */
export const ENTRY_LEADING = 1.2
