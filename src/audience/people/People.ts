import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { translate } from '@/lib/language/translate'
import { createLive, createLiveRecord } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import { without } from '@/realtime/room/client/state/without'
import type { OfferedAction } from './actions/offeredActions'
import { type ActionOutcome, PARTICIPANT_ACTIONS, type ParticipantAction } from './actions/participantActions'
import { RolesAndCategories } from './roles/RolesAndCategories'
import type { PeopleListRow } from './roster/PeopleListRow'
import { PeopleRows, type PeopleSources } from './roster/PeopleRows'
import { DEFAULT_EXPANDED_SECTIONS, DEFAULT_PEOPLE_FILTERS } from './roster/peopleSections'

const SUCCESS_SHOWN_MS = 3_000

/** The people of one room, and all of the panel that outlasts a change of tab. */
export class People {
  readonly sources: PeopleSources
  readonly rows: PeopleRows
  readonly labels = new RolesAndCategories()
  readonly view = createLiveRecord({
    searchTerm: '',
    filters: DEFAULT_PEOPLE_FILTERS,
    expandedSections: DEFAULT_EXPANDED_SECTIONS,
    /** Long sections show all their rows. */
    listExpanded: false,
  })
  /** The actions on their way, by participant id. */
  readonly running = createLive<Readonly<Record<string, ParticipantAction>>>({})
  #scrollTop = 0

  constructor(sources: PeopleSources) {
    this.sources = sources
    this.rows = new PeopleRows(sources)
  }

  /** The `ref` of the list: it opens where it was left. */
  readonly keepScrollPosition = (list: HTMLElement | null) => {
    list?.scrollTo({ top: this.#scrollTop })
    return () => void (this.#scrollTop = list?.scrollTop ?? 0)
  }

  /** Runs an entry of a person's menu, after its question if it has one. */
  async choose(row: PeopleListRow, { action, question }: OfferedAction): Promise<void> {
    const isMeant =
      !question ||
      (await confirmDialog({ ...question, title: translate(question.title, { name: row.name }) }))
    if (!isMeant) return
    await this.run(row, PARTICIPANT_ACTIONS[action](row))
  }

  /**
   * Carries an action out, one at a time for each person, and words its failure. Returns whether it
   * worked.
   */
  async run({ id, name }: PeopleListRow, action: ParticipantAction): Promise<boolean> {
    if (this.running.get()[id]) return false
    const before = this.rows.roomRowOf(id)
    const outcome = before ? await this.#send(id, action) : { ok: false }
    if (before && outcome.ok) {
      if (action.correction) this.rows.correct(before, action.correction)
      if (action.success) toast.success(translate(action.success), { duration: SUCCESS_SHOWN_MS })
      return true
    }
    const isTold = before && (action.reportsItself || outcome.duplicate)
    if (!isTold) this.#tellFailure(id, name, outcome)
    return false
  }

  /** Answers a raised hand: brings the person on stage, and then lowers the hand. */
  async bringOnStage(row: PeopleListRow): Promise<void> {
    const isOnStage = await this.run(row, PARTICIPANT_ACTIONS.moveToStage(row))
    if (isOnStage) await this.run(row, PARTICIPANT_ACTIONS.lowerHand(row))
  }

  async #send(id: string, action: ParticipantAction): Promise<ActionOutcome> {
    this.running.update((all) => ({ ...all, [id]: action }))
    try {
      for (const send of action.sends) {
        const outcome = await send(this.sources.room.get())
        if (!outcome.ok) return outcome
      }
      return { ok: true }
    } finally {
      this.running.update((all) => without(all, id))
    }
  }

  #tellFailure(id: string, name: string, { error, uncertain }: ActionOutcome): void {
    if (!this.rows.roomRowOf(id))
      return void toast.info(translate('{name} has already left the meeting.', { name }))
    const show = uncertain ? toast.warning : toast.error
    show(error ? translate(error) : translate("That didn't go through. Try again."))
  }
}
