/** Says that a page has something that programs may draw differently. */
export class Odd extends Error {}
