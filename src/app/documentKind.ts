export type DocumentKind = 'contract-signing' | 'recording-render' | 'mfa-recovery' | 'main'

interface MarkedPage {
  __contractSignerDocument?: true
  __mfaRecoveryDocument?: true
}

/**
 * What this page load is for. Links with a secret and the recording renderer get a document of
 * their own, in which nothing else runs. The boot scripts mark it before they take the secret out
 * of the address.
 */
export function findDocumentKind(page: Window & MarkedPage = window): DocumentKind {
  const { pathname } = page.location
  if (page.__contractSignerDocument || /^\/contracts\/v1\/sign(\/|$)/i.test(pathname))
    return 'contract-signing'
  if (/^\/recordingrender\/?$/i.test(pathname)) return 'recording-render'
  if (page.__mfaRecoveryDocument || /^\/mfa\/recovery\/?$/i.test(pathname)) return 'mfa-recovery'
  return 'main'
}
