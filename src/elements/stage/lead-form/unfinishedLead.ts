import type { StageElement } from '@protocol/room/records'
import { createLive } from '@/lib/live/Live'
import type { ElementStageActions } from '../../layer/ElementStage'

/** What somebody has entered in a lead form. */
export interface LeadEntries {
  readonly answers: ReadonlyMap<string, string | boolean>
  /** The words beside the box that they have ticked: the host may change them meanwhile. */
  readonly agreedTo: string | null
}

interface UnfinishedLead {
  element: StageElement
  entries: LeadEntries
  submit: NonNullable<ElementStageActions['submitLead']>
}

/** The lead form that this person is filling in. The exit page shows it if the session ends meanwhile. */
export const unfinishedLead = createLive<UnfinishedLead | null>(null)
