/*
 * Runs without any output and lets three effects follow one list of questions: one counts the
 * unread, one takes deleted questions off the stage, and one reads new ones out. Each effect keeps
 * its own memory of earlier lists in a ref, so updating it causes no render.
 */
import { useEffect, useRef } from 'react'
import type { QaQuestion } from '@protocol/room/questions'
import { liveQuestionElementOf } from '@/audience/questions/stage/QuestionStage'
import { useWebinarQuestionsQuery } from '@/audience/questions/useWebinarQuestionsQuery'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { readOut } from '@/lib/platform/readOut'
import type { Studio } from '../../state/Studio'
import { useStudio } from '../../state/useStudio'
import { unreadQuestionsOf } from './questionsOf'
import { questionStageOf } from './questionStageOf'

function useUnreadCount(studio: Studio, questions: readonly QaQuestion[] = []) {
  const isTabOpen = useLive(studio.panels, ({ isPanelOpen, tab }) => isPanelOpen && tab === 'qa')
  const seen = useRef(new Set<string>())
  useEffect(() => {
    // While the tab is open, everything listed counts as seen, and the set is kept after it
    // closes. With q1 and q2 seen and a pending q3 arriving later, unread is 1; answering q3
    // brings it back to 0.
    if (isTabOpen) seen.current = new Set(questions.map(({ id }) => id))
    const { patch } = unreadQuestionsOf(studio)
    patch({
      unread: questions.filter(({ id, status }) => status === 'pending' && !seen.current.has(id)).length,
    })
    return () => patch({ unread: 0 })
  }, [studio, questions, isTabOpen])
}

/** A question that was in the list and is deleted leaves the stage too. */
function useStageWithoutDeleted(studio: Studio, questions: readonly QaQuestion[] | undefined) {
  const listed = useRef<readonly QaQuestion[]>([])
  useEffect(() => {
    // A list that has not loaded is no evidence of deletion, so the last one is kept for the next
    // comparison.
    if (!questions) return
    // Only questions that were once listed can count as deleted. A live question that never stood
    // in the list stays on stage.
    const deleted = new Set<unknown>(
      listed.current.map(({ id }) => id).filter((id) => !questions.some((one) => one.id === id)),
    )
    listed.current = questions
    const stage = questionStageOf(studio)
    if (deleted.has(stage.preview.get()?.id)) stage.preview.set(null)
    if (deleted.has(liveQuestionElementOf(studio.room.get())?.id)) void stage.removeLive()
  }, [studio, questions])
}

/** Lets screen readers read what is asked; others see the count grow. */
function useReadOutQuestions(questions: readonly QaQuestion[] | undefined) {
  const t = useTranslation()
  const known = useRef<readonly QaQuestion[]>(undefined)
  useEffect(() => {
    // The first list to load is taken in silently, because nothing is known yet. After an empty
    // list, though, the first question is read out, as every() is true for an empty array.
    for (const { id, question } of questions ?? [])
      if (known.current?.every((one) => one.id !== id)) readOut(`${t('New question')}: ${question}`)
    known.current = questions
  }, [questions, t])
}

/** Follows the questions for those who run the room, also while their tab is closed. */
export default function QuestionsService(): null {
  const studio = useStudio()
  const { data } = useWebinarQuestionsQuery(studio.entry.get().room.key)
  useUnreadCount(studio, data)
  useStageWithoutDeleted(studio, data)
  useReadOutQuestions(data)
  return null
}
