/*
 * Carries one question through preview, preparation, publishing and the room's stage element, and
 * takes it back if a step fails or the host changes their mind. `preview` holds the candidate;
 * `goLive` sends `prepare` and `publish` to the questions client and then adds the element to the
 * room. An attempt has its own publication id, which goes with its requests and into the element's
 * data, so that `removeLive` can later name the same publication when it withdraws it. One attempt
 * runs at a time.
 */
import { textOf } from '@protocol/fields'
import { QA_STAGE_ELEMENT_TYPE } from '@protocol/room/questions'
import type { StageElement } from '@protocol/room/records'
import { describeFailure } from '@/components/actions/useAction'
import { translate } from '@/lib/language/translate'
import { createLive, type Live } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { hostQuestionsClient } from '../questionsClient'
import { toStageQuestion, type StageQuestion } from './stageQuestion'

type StageRoom = Pick<MeetingStateValue, 'activeElements' | 'emitElementAdd' | 'emitElementRemove'>

/** The element of the question that everybody sees; undefined while there is none. */
export const liveQuestionElementOf = ({ activeElements }: StageRoom): StageElement | undefined =>
  activeElements.findLast(({ type }) => type === QA_STAGE_ELEMENT_TYPE)

/** Brings a host's question on stage: first as their own preview, then live for everybody. */
export class QuestionStage {
  readonly #room: Live<StageRoom>
  readonly #folderId: string
  /**
   * Stays true until the rollback of a failed attempt is over too, so no new attempt overlaps it.
   */
  #isPublishing = false
  /** Closing or replacing the preview cancels the publishing of its question. */
  readonly preview = createLive<StageQuestion | null>(null)

  constructor(room: Live<StageRoom>, folderId: string) {
    this.#room = room
    this.#folderId = folderId
  }

  readonly goLive = async (): Promise<void> => {
    const question = this.preview.get()
    if (this.#isPublishing)
      return void toast.info(translate('Publishing question'), {
        description: translate('Please wait for the current request to finish.'),
      })
    if (!question) return
    const publicationId = crypto.randomUUID()
    this.#isPublishing = true
    try {
      // The preview is compared by identity: one that was put in its place meanwhile stays open.
      if (!(await this.#publish(question, publicationId))) await this.#withdraw(question.id, publicationId)
      else if (this.preview.get() === question) this.preview.set(null)
    } catch (failure) {
      logger.warn('[Studio] Could not publish question', failure)
      const description = describeFailure(translate, failure, translate('Please try again.'))
      // The preview stays open after a failure, so the host can try again; one who has closed it
      // gets no message.
      if (this.preview.get() === question)
        toast.error(translate('Could not publish question'), { description })
      await this.#withdraw(question.id, publicationId)
    } finally {
      this.#isPublishing = false
    }
  }

  /** Takes the live question off everybody's stage; with an id only if it is that one. */
  readonly removeLive = async (id?: string): Promise<void> => {
    // Without an id, the element's own id is compared with itself and matches. The publication is
    // withdrawn only after the room has confirmed the removal.
    const element = liveQuestionElementOf(this.#room.get())
    if (
      element &&
      element.id === (id ?? element.id) &&
      (await this.#room.get().emitElementRemove(element.id, element.type))
    )
      await this.#withdraw(element.id, textOf(element.data.stage_publication_id))
  }

  /** False if the host has cancelled it meanwhile. */
  async #publish(question: StageQuestion, publicationId: string): Promise<boolean> {
    await this.#step(question.id, 'prepare', publicationId)
    // Checked after each of the two requests, since the host can close or replace the preview
    // while one runs.
    if (this.preview.get() !== question) return false
    const published = toStageQuestion(await this.#step(question.id, 'publish', publicationId))
    if (this.preview.get() !== question) return false
    const data = { ...published, stage_publication_id: publicationId }
    // Reads the room only now, since its value may have changed during the two requests.
    const answer = await this.#room
      .get()
      .emitElementAdd({ id: question.id, type: QA_STAGE_ELEMENT_TYPE, data })
    if (!answer.ok)
      throw new Error(translate('The question was not shared with participants. Please try again.'))
    return true
  }

  #step(id: string, action: 'prepare' | 'publish' | 'remove', publicationId: string) {
    return hostQuestionsClient.update(this.#folderId, id, {
      qa_stage_action: action,
      qa_publication_id: publicationId,
    })
  }

  /**
   * Logs a failed request instead of rejecting, so the catch branch of `goLive` can await it
   * without a handler of its own.
   */
  async #withdraw(id: string, publicationId: string): Promise<void> {
    await this.#step(id, 'remove', publicationId).catch((error: unknown) =>
      logger.warn('[Studio] Could not roll back question publication', error),
    )
  }
}
