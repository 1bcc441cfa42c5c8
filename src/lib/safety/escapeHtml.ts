/** Outside text as content or quoted attribute of a document or mail that we write. */
export const escapeHtml = (text: string) =>
  // One sign after the other: a text full of them takes a quarter of the time of one pattern for all.
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;')
