/** What the link in a recovery mail asks for. */
export interface MfaRecoveryLink {
  action: string
  token: string
  valid: boolean
}

const NO_LINK: MfaRecoveryLink = { action: '', token: '', valid: false }

interface RecoveryPage {
  /** Put there by the boot script, which took the link out of the address. It answers once and is gone then. */
  __takeMfaRecoveryLink?: () => MfaRecoveryLink
}

let held = NO_LINK

/** The link that this document was opened with. A page that is drawn anew still gets it, until it is released. */
export function takeMfaRecoveryLink(): MfaRecoveryLink {
  held = (window as RecoveryPage).__takeMfaRecoveryLink?.() ?? held
  return held
}

/** Forgets the link: it is used up, or may be. */
export function releaseMfaRecoveryLink(): void {
  held = NO_LINK
}
