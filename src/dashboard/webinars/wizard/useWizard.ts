/*
 * Keeps the state of the webinar wizard and decides when a step may change and what is saved.
 * Moving forward and saving both go through commit, which adds half-typed addresses to the values,
 * and then through findWizardFault; refuse leads to the step with the problem. For an existing
 * webinar, save reloads the stored record, lays the edits made here over it and checks the result
 * again before onSave gets the payload. The wizard closes only after onSave has succeeded.
 */
import { useState } from 'react'
import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import type { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { useForm } from '@/components/forms/useForm'
import { getUnifiedRoomId } from '@/dashboard/rooms/unifiedRooms'
import { getScheduledSessionId, type SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { layEditsOver } from '@/lib/forms/layEditsOver'
import { translateErrorMessage } from '@/lib/language/errorText'
import { text, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import {
  initialWebinarWizardState,
  type WebinarWizardState,
  type WizardStart,
} from '@/public/model/webinar/wizardState'
import { describeLostDraft } from '../../schedule/actions/scheduleRules'
import { reloadSession } from '../../schedule/actions/sessionRequests'
import { useFormDraft } from '../../schedule/form/useFormDraft'
import { commitTyped, NOTHING_TYPED, type WebinarDraft } from '../fields/webinarDraft'
import {
  buildWizardPayload,
  findWizardFault,
  isPublished,
  STEP,
  type TargetStatus,
  type WizardContext,
  type WizardFault,
} from './wizardRules'

export type WizardDraft = WebinarWizardState & WebinarDraft
export type WizardSection = 'stage' | 'attendee' | 'customization'

/**
 * Keyed by what commitTyped calls faulty, like the messages of the settings form.
 */
const ADDRESS_FAULTS = {
  coHost: text('Enter a valid co-host email or clear the field.'),
  presenter: text('Enter a valid presenter email or clear the field.'),
}

/**
 * Brings any number into the range of steps: 0 and NaN become 1, 2.7 becomes 2, and a number past
 * the end becomes the review step.
 */
const toStep = (step: number) => Math.min(Math.max(Math.trunc(step) || 1, 1), STEP.review)

/**
 * Prefers the message in the server's response, then the error's own, and falls back to a general
 * sentence if both are empty.
 */
function describeSaveFailure(error: unknown): string {
  const { response, message } = recordOf(error)
  const serverWords = recordOf(recordOf(response).data).message
  return textOf(serverWords) || textOf(message) || text('Failed to save webinar. Please try again.')
}

export interface WizardOptions extends WizardContext, Omit<WizardStart, 'webinar'> {
  initialStep: number
  onSave: (payload: AnyRecord, webinar: SessionRecord | null) => Promise<unknown>
  find: ReturnType<typeof useDeletedRecord>['find']
  onClose: () => void
}

/** The wizard's values, its step, and the checks between steps and before a save. */
export function useWizard(options: WizardOptions) {
  const t = useTranslation()
  const form = useForm()
  const [step, setStep] = useState(toStep(options.initialStep))
  const [openSections, setOpenSections] = useState<Partial<Record<WizardSection, boolean>>>({})
  const draft = useFormDraft<WizardDraft>(() => {
    const state = initialWebinarWizardState(options)
    const [onlyRoom, ...others] = options.allowDedicatedRoom ? [] : options.delegatedRooms
    // A room already set stays. Otherwise someone who may not create rooms gets the only delegated
    // room preselected; with two or more the choice stays empty.
    const room_id = state.room_id || (onlyRoom && others.length === 0 ? getUnifiedRoomId(onlyRoom) : '')
    return { ...state, room_id, ...NOTHING_TYPED }
  }, form.clear)

  const openSection = (section: WizardSection, isOpen: boolean) =>
    setOpenSections((before) => ({ ...before, [section]: isOpen }))

  // A refused save also leaves its message in the form, while a refused step change shows just the
  // toast.
  function refuse(fault: WizardFault, { isInline }: { isInline: boolean }) {
    setStep(fault.step)
    if (isInline) form.report({ message: fault.message })
    toast.error(t(fault.message))
  }

  /** The values with what is still typed added; null if a typed address is invalid. */
  function commit(): WizardDraft | null {
    const committed = commitTyped(draft.values)
    if ('values' in committed) {
      // State set here is visible only on the next render, so callers must go on with the returned
      // values and not with draft.values.
      draft.set(committed.values)
      return committed.values
    }
    // The faulty field sits in a section that may be folded, so it is opened before the step
    // changes.
    openSection('stage', true)
    refuse({ step: STEP.details, message: ADDRESS_FAULTS[committed.faulty] }, { isInline: true })
    return null
  }

  // Going back is free and commits nothing. Going forward is stopped only by a fault in a step
  // before the target: from 1 to 3, a fault in step 2 refuses the move, one in step 3 doesn't.
  function goTo(wanted: number) {
    const target = toStep(wanted)
    if (target <= step) return setStep(target)
    const values = commit()
    const fault = values && findWizardFault(values, 'scheduled', options)
    if (fault && fault.step < target) refuse(fault, { isInline: false })
    else if (values) setStep(target)
  }

  /**
   * What a colleague has saved while the wizard was open stays, unless it was edited here as well.
   * So does the status, unless a draft is published here.
   */
  async function payloadOf(values: WizardDraft, status: TargetStatus) {
    const { webinar } = options
    if (!webinar) return buildWizardPayload(values, status, options)
    const reloaded = reloadSession(webinar)
    // Only drafts are deleted. A published webinar that isn't found was moved out of this colleague's rooms.
    const found = isPublished(webinar) ? reloaded : options.find(getScheduledSessionId(webinar), reloaded)
    // If nothing is found, the copy that the wizard was opened with is used.
    const newest = (await found) ?? webinar
    const draftOf = (stored: AnyRecord): WizardDraft => ({
      ...initialWebinarWizardState({ ...options, webinar: stored }),
      ...NOTHING_TYPED,
    })
    // The opened webinar is the base that shows what was edited here. If the title was changed
    // here and a colleague changed the duration, both changes are kept.
    const current = layEditsOver(draftOf(newest), values, draftOf(webinar))
    const wasDraft = !isPublished(webinar)
    const isPublishedHere = wasDraft && status === 'scheduled'
    // The requested status counts only when it publishes a webinar opened as a draft. Otherwise
    // the newest copy decides: a draft that a colleague has published stays scheduled even if
    // "draft" was asked for.
    const target = isPublishedHere || isPublished(newest) ? 'scheduled' : 'draft'
    const context = { ...options, webinar: newest }
    // The merged values are a new combination that save has not checked, so they are checked here
    // against the newest record.
    const problem =
      (wasDraft && describeLostDraft(newest)) || findWizardFault(current, target, context)?.message
    // Caught in save, which shows the message and leaves the wizard open.
    if (problem) throw new Error(problem)
    return buildWizardPayload(current, target, context)
  }

  function save(status: TargetStatus) {
    const values = commit()
    const fault = values && findWizardFault(values, status, options)
    if (fault) refuse(fault, { isInline: true })
    if (!values || fault) return
    void form.run(async () => {
      try {
        await options.onSave(await payloadOf(values, status), options.webinar)
      } catch (error) {
        logger.error('[WebinarScheduler] Save failed:', error)
        toast.error(translateErrorMessage(t, describeSaveFailure(error)))
        // Thrown again so that form.run learns of the failure and onClose below isn't reached.
        throw new Error(describeSaveFailure(error), { cause: error })
      }
      options.onClose()
    })
  }

  return { ...draft, form, step, goTo, save, openSections, openSection }
}

export type Wizard = ReturnType<typeof useWizard>
