/**
 * Font sizes in points for signers' entries. Screen and signed PDF use the first one in which the
 * whole entry fits its field.
 */
export const ENTRY_SIZES = [11, 10, 9, 8, 7, 6, 5]
/** The height of a line, as a share of its size. */
export const ENTRY_LEADING = 1.2
