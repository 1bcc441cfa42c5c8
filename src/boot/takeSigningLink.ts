import { giveOnce, markDocument, reloadOnNewFragment, replaceAddress } from './linkSecrets'

export interface ContractSigningLink {
  copyId: string
  token: string
  valid: boolean
  /** The address was opened again after its key had been taken out: the person has to use the email's link. */
  reopen?: true
}

const NO_LINK: ContractSigningLink = { copyId: '', token: '', valid: false }

/** Cleans the address and reads the link out of it; null if the secret could not be removed. */
function readSigningLink(): ContractSigningLink | null {
  const copyId = /^\/contracts\/v1\/sign\/([0-9a-f]{24})\/?$/.exec(location.pathname)?.[1]
  const fragment = location.hash
  // A page whose files were missing or that failed reloads itself with this parameter.
  const hadQuery = !/^(\?_hv=\d+)?$/.test(location.search)

  replaceAddress(location.pathname)
  if (location.hash || location.search) return null

  if (!copyId || hadQuery) return NO_LINK
  if (/^#[0-9a-f]{24}\.[0-9a-f]{64}$/.test(fragment)) return { copyId, token: fragment.slice(1), valid: true }
  return fragment ? NO_LINK : { copyId, token: '', valid: false, reopen: true }
}

function takeSigningLink(): void {
  markDocument('__contractSignerDocument')
  reloadOnNewFragment((fragment) => fragment !== '')
  let link: ContractSigningLink | null = NO_LINK
  try {
    link = readSigningLink()
  } catch {
    // The signing page says that the link cannot be used.
  }
  if (link) giveOnce('__takeContractSignerLink', link, NO_LINK)
}

if (/^\/contracts\/v1\/sign(\/|$)/i.test(location.pathname)) takeSigningLink()
