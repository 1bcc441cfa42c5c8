/** Leaves this page for the sign-in page with a full page load, so that nothing of the old session stays behind. */
export function leaveForSignIn(): void {
  window.location.assign('/Login')
}
