/**
 * Goes up with every change of what `preparePdf` makes of a document. What an earlier version has prepared is then
 * prepared anew before it goes to its next signers; what has been sent or signed stays.
 */
export const PREPARATION = 11
