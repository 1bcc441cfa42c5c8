import type { AskedQuestion } from '../model/answers'
import type { Registrant } from '../model/registrant'
import type { RunnerState } from '../model/registrantRunner'
import type { PanelActions, PanelState } from './panelActions'

/** What the pieces of a registrants panel share. */
export interface Panel extends Pick<RunnerState, 'isBusy' | 'pending'> {
  actions: PanelActions
  registrants: readonly Registrant[]
  questions: readonly AskedQuestion[]
  selection: PanelState['selection']
  /** The host approves each registration. */
  isManual: boolean
  isFull: boolean
  readOnly: boolean
  /** For a confirmation that closes after a "yes": the focus goes on to the notice. */
  onConfirmClose: (event: Event) => void
}
