/**
 * Goes up with every change of what `preparePdf` makes of a document. What an earlier version has
 * prepared is then prepared again before it goes to its next signers; what has been sent or signed
 * stays.
 */
export const PREPARATION = 12

/**
 * Since this version, prepared documents look the same in all programs. They aren't prepared again
 * when they are signed.
 */
export const FIRST_OF_PICTURES = 12
