/**
 * Waits for the next millisecond, so that what a test does after an answer has a later time than what it was told. People
 * need longer, and the platform may take what happens at one time in either order.
 */
export function passMoment() {
  const now = Date.now()
  while (Date.now() === now);
}
