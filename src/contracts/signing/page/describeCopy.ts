/** What the signing page says about a copy. */
import type { ContractRecipientView } from '@protocol/contracts/records'
import { text } from '@/lib/language/text'
import type { Translate } from '@/lib/language/translate'
import {
  canRecipientSign,
  isFinalReady,
  ownFieldsOf,
  ownRecipientOf,
  signatureOf,
} from '../session/viewRules'

/**
 * The view tells what the copy holds, while the two flags come from the caller. isSigned is not
 * worked out from the view here, so whoever builds these facts must keep it in step with the view.
 */
export interface CopyFacts {
  view: ContractRecipientView
  isSigned: boolean
  /** In a meeting, and not by link. */
  isLive: boolean
}

/**
 * Keyed by the status of the final copy's email. The key "none" stands in when the view carries no
 * such status. The sentences are untranslated, so describeOutcome can return them like its others
 * and leave translating to its caller.
 */
const FINAL_MAIL = {
  accepted: text('Your signed copy has been sent to your email address. Check your inbox or spam folder.'),
  queued: text('Your signed copy is queued to be emailed to your address.'),
  preparing: text('Your signed copy is being prepared for email.'),
  failed: text(
    'We could not email your signed copy. You can download it here and reply to your invitation for help.',
  ),
  unavailable: text('Email delivery could not be confirmed. You can download your signed copy here.'),
  none: text('You can download your signed copy here. Reply to your invitation if you need help.'),
}

/**
 * Both conditions count: a failed artifact on a copy that is not completed gives false here.
 */
export const hasFinalFailed = ({ status, artifact }: ContractRecipientView): boolean =>
  status === 'completed' && artifact?.status === 'failed'

/** The names of the other recipients who have signed, or who have not, as one text. */
export const namesOfOthers = (view: ContractRecipientView, haveSigned: boolean): string =>
  view.recipients
    .filter(
      ({ roleId }) => roleId !== view.recipientRoleId && Boolean(signatureOf(view, roleId)) === haveSigned,
    )
    .map(({ name }) => name)
    .join(', ')

/**
 * The detail may be missing or an empty string, and both mean there is nothing to add under the
 * title.
 */
interface CopyStatus {
  tone: 'done' | 'turn' | 'idle'
  title: string
  detail?: string
}

/** Where the copy stands, for the line under its name. */
export function describeStatus({ view, isSigned, isLive }: CopyFacts, t: Translate): CopyStatus {
  // The order of these checks decides the answer. Completion comes first, so it wins over isSigned
  // and over a lost signer.
  if (view.status === 'completed') {
    const detail = t('Every signer on this copy has signed it.')
    return { tone: 'done', title: t('Fully executed'), detail }
  }
  // Checked before expiry, so somebody who signed in time still reads "You signed" in the done
  // tone, and the expiry moves to the detail.
  if (isSigned) {
    // If Ann looks at a copy that Ben has signed and Cleo has not, this gives "Cleo" and the
    // detail "Waiting for Cleo." With nobody left the text is empty, and "Finishing up…" covers
    // the time until the status turns to completed.
    const names = namesOfOthers(view, false)
    const waiting = names ? t('Waiting for {names}.', { names }) : t('Finishing up…')
    const detail = view.status === 'expired' ? t('This contract has expired.') : waiting
    return { tone: 'done', title: t('You signed'), detail }
  }
  // From here on the signer has not signed.
  if (view.status === 'expired')
    return { tone: 'idle', title: isLive ? t('This contract has expired') : t('This link has expired') }
  if (view.hasLostSigner) {
    const title = t('This contract can’t be signed at the moment')
    return { tone: 'idle', title, detail: t('The sender can send you a new one.') }
  }
  // An open proposal takes the place of the names in the detail. Without one, an empty list of
  // names passes through the && as an empty string, so no "Already signed:" appears with nothing
  // after it.
  const names = namesOfOthers(view, true)
  const detail =
    view.status === 'changes_requested'
      ? t('A proposed change is waiting for the sender’s answer.')
      : names && t('Already signed: {names}', { names })
  // In a meeting the title says it is the signer's turn whatever canRecipientSign answers; by link
  // it has to agree, or the signer is shown as waiting.
  return isLive || canRecipientSign(view)
    ? { tone: 'turn', title: t('Awaiting your signature'), detail }
    : { tone: 'idle', title: t('Waiting to sign'), detail }
}

/**
 * One field has a sentence of its own, because a translation can't be bent from the plural: 0
 * gives the first text, 1 the second, and 3 fills {count} with 3.
 */
export function describeOwnFields(view: ContractRecipientView, t: Translate): string {
  const count = ownFieldsOf(view).length
  if (count === 0) return t('No fields are waiting for you.')
  return count === 1
    ? t('1 field is waiting for you, highlighted on the contract.')
    : t('{count} fields are waiting for you, highlighted on the contract.', { count })
}

/** Where the copy of somebody goes who has typed their address in a meeting. Only the host can help if it is wrong. */
export function describeMailing(view: ContractRecipientView, t: Translate): string {
  const email = ownRecipientOf(view)?.email
  // No mail is promised for an expired copy or one whose final PDF failed. The result is then an
  // empty string, as it is when the signer's address is unknown.
  const isMailed = view.status !== 'expired' && !hasFinalFailed(view)
  return email && isMailed
    ? t('Your copy goes to {email}. If that address is wrong, ask the host for the signed PDF.', { email })
    : ''
}

/** What happens next for somebody who has signed, for the translator. */
export function describeOutcome({ view, isLive }: CopyFacts): string {
  // Meant for somebody who has signed. Expiry must come before the next check, which would
  // otherwise promise a mail "once everyone has signed" for a copy that has expired.
  if (view.status === 'expired')
    return text(
      'This contract expired before everyone had signed. The sender can send the others a new link.',
    )
  if (view.status !== 'completed')
    return text('A signed copy will be emailed to you once everyone has signed.')
  // The copy is completed from here on, and three cases remain: the final PDF is ready, has
  // failed, or is still being prepared. In a meeting none of the answers speaks of mail or of the
  // invitation.
  if (isFinalReady(view))
    return isLive
      ? text('This contract is fully signed. Download your signed copy below.')
      : FINAL_MAIL[view.finalCopyEmail?.status ?? 'none']
  if (hasFinalFailed(view))
    return isLive
      ? text('This contract is fully signed.')
      : text(
          'Everyone has signed, but the final PDF could not be prepared. Reply to your invitation email for help.',
        )
  return isLive
    ? text('This contract is fully signed. Your final PDF is being prepared.')
    : text('Every signer on this copy has signed. Your final PDF is being prepared.')
}

/** Why somebody who has not signed cannot, for the translator. */
export function describeObstacle({ view, isLive }: Pick<CopyFacts, 'view' | 'isLive'>): string {
  // Expiry and completion come before the lost signer, because they settle the matter and a new
  // contract need not be offered for a completed one. The last sentence catches every other
  // reason, so it stays general.
  const { status, hasLostSigner } = view
  if (status === 'expired')
    return isLive ? text('This contract has expired.') : text('This link has expired.')
  if (status === 'completed') return text('Signing is complete.')
  if (hasLostSigner)
    return text('This contract can’t be signed at the moment. The sender can send you a new one.')
  return text('Signing is unavailable, or another recipient needs to sign first.')
}

/** Why a completed copy has no pages to show, for the translator. */
export function describeMissingPreview(view: ContractRecipientView): string {
  // Failure is told apart first, since it is the one case where refreshing is not suggested. A
  // ready PDF without pages means that loading it went wrong, not that it is late.
  if (hasFinalFailed(view)) return text('The signed preview is not available.')
  return isFinalReady(view)
    ? text('The signed preview could not be loaded. Refresh status to try again.')
    : text('The signed preview is not ready yet. Refresh status to check again.')
}
