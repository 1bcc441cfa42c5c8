import type { ReactNode, RefObject } from 'react'
import type { PhoneCheck, PhoneCheckProps, PhoneCheckState } from './PhoneCheck'

export interface PhoneVerificationPanelProps extends PhoneCheckProps {
  /** The phone on file as the platform masks it. */
  readonly maskedPhone: string
  /** Why the last text was refused; it chooses the words of the wait notes. */
  readonly sendIssue?: '' | 'rate-limited'
  /** Draws the human check; after its Retry the focus goes to the given element. */
  readonly renderSecurityCheck?: (mainRef: RefObject<HTMLElement | null>) => ReactNode
}

/** What both forms of the phone panel get. */
export interface PhoneFormProps {
  readonly check: PhoneCheck
  readonly state: PhoneCheckState
  readonly props: PhoneVerificationPanelProps
  readonly nowMs: number
  /** The main control: the phone field, or the button that sends. */
  readonly mainRef: RefObject<HTMLElement | null>
}
