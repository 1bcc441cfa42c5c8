import type { LinkRecovery, SignerIntro } from '@protocol/contracts/records'
import { getUiLocale } from '@/lib/language/activeLocale'
import type { RawErrorMessage } from '@/lib/language/errorText'
import { recipientErrorMessage } from '../messages'
import type { LoadedCopy } from './ContractSigningSession'
import { canRecipientSign } from './viewRules'

/** The page's one message. An alert is read out at once, anything else politely. */
export interface Notice {
  message: RawErrorMessage
  isAlert?: boolean
}

/** A link that no longer opens its copy, and what became of the request for a new one. */
export interface RecoveryContent {
  at: 'recovery'
  link: LinkRecovery
  request: 'none' | 'sending' | 'sent' | 'failed'
}

type SigningContent =
  | { at: 'loading' | 'gate' | 'failed' | 'closed' }
  | { at: 'loaded'; copy: LoadedCopy }
  | RecoveryContent

/** All that a signing page shows. */
export interface SigningState {
  content: SigningContent
  intro: SignerIntro | null
  notice: Notice | null
  /** One action of the signer is running. */
  isBusy: boolean
  /** The verified document is on the screen. */
  isDisplayed: boolean
  isSigned: boolean
  /** The signature was made while this page was open. */
  hasSignedHere: boolean
  /** While the signing dialog is open: its identity, new for each opening. */
  dialogKey: string | null
  /** The signer has begun to fill that dialog in. What they entered is kept while it is closed. */
  hasEntered: boolean
  proposal: { text: string; isOpen: boolean; isRecorded: boolean }
  /** Where the focus goes as soon as the page is at rest. */
  focus: 'sign' | 'result' | 'notice' | null
}

export const FIRST_STATE: SigningState = {
  content: { at: 'loading' },
  intro: null,
  notice: null,
  isBusy: false,
  isDisplayed: false,
  isSigned: false,
  hasSignedHere: false,
  dialogKey: null,
  hasEntered: false,
  proposal: { text: '', isOpen: false, isRecorded: false },
  focus: null,
}

export const loadedCopyOf = ({ content }: SigningState): LoadedCopy | null =>
  content.at === 'loaded' ? content.copy : null

/** Whether neither an action nor a load is running. */
export const isAtRest = ({ isBusy, content }: SigningState): boolean => !isBusy && content.at !== 'loading'

/** Whether the Sign button may show. */
export const canSignNow = (state: SigningState): boolean =>
  state.isDisplayed && canRecipientSign(loadedCopyOf(state)?.view)

export const alertFor = (code: string): Notice => ({
  message: recipientErrorMessage(code, getUiLocale()),
  isAlert: true,
})
