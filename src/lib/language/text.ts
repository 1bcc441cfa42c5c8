/** Marks a sentence held in a table, so that it is collected for the catalogs. It is translated where it is shown. */
export const text = <Sentence extends string>(sentence: Sentence): Sentence => sentence
