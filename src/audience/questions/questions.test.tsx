/*
 * Tests the audience's panel, the hosts' panel and the stage through what people see and which
 * requests are sent, with the API faked. Most of the cases are about timing or mix-ups: a vote
 * that fails, a shared computer, a preview closed halfway, a list that moves under the finger, and
 * two hosts answering at once. To play a change made by someone else, the tests swap the data
 * behind the fake and invalidate the queries.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { createLive } from '@/lib/live/Live'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi, fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { DISCONNECTED } from '@/realtime/room/client/MeetingStateValue'
import { MeetingStateContext } from '@/realtime/room/MeetingStateContext'
import { AudienceQaPanel } from './audience/AudienceQaPanel'
import { QaManagementPanel } from './host/QaManagementPanel'
import { QuestionStage } from './stage/QuestionStage'
import { toStageQuestion } from './stage/stageQuestion'

/**
 * Pending with one vote, so the hosts' panel lists it under its first filter and another question
 * can overtake it.
 */
const QUESTION = { id: 'q1', question: 'Why?', asker_name: 'Ann', status: 'pending', votes: 1 }

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * Only the list can be loaded; every other request, such as a vote, is refused with 400.
 */
function showPanel(upvoted_by: string[]) {
  fakeApi({
    'GET /entities/webinar-question/audience': () => ({
      sessionStartedAt: null,
      questions: [{ ...QUESTION, upvoted_by }],
    }),
    '*': () => refusal(400),
  })
  render(
    <WithQueries>
      <AudienceQaPanel folderId="demo" userEmail="test@example.com" />
    </WithQueries>,
  )
}

it('says that a vote failed, and never that it counted', async () => {
  const toasts = collectToasts()
  showPanel([])
  fireEvent.click(await screen.findByLabelText('Upvote question: Why?'))
  // Comparing the whole list of titles also proves that no message of success appeared beside the
  // failure.
  await vi.waitFor(() =>
    expect(toasts.titles()).toEqual(['Could not upvote the question. Please try again.']),
  )
})

it('knows the own vote by the digest of the e-mail address', async () => {
  // The list names voters by digest while the panel is given a plain address, so the button shows
  // as pressed only if the panel works out the same digest.
  showPanel(['973dfe463ec85785f5f95af5ba3906eedb2d931c24e69824a89ea65dba4e813b'])
  expect(await screen.findByRole('button', { name: 'Upvote question: Why?', pressed: true })).toBeTruthy()
})

it('keeps a question that was only sent to the host from the next person at that computer', async () => {
  // The list from the server stays empty throughout, so a question that shows up again can only
  // have been kept in the browser.
  fakeApi({
    'GET /entities/webinar-question/audience': () => ({ sessionStartedAt: null, questions: [] }),
    'POST /entities/webinar-question': () => ({ id: 'q2' }),
  })
  const sitDown = (userName: string, askerId?: string) =>
    render(
      <WithQueries>
        <AudienceQaPanel folderId="demo" userName={userName} askerId={askerId} />
      </WithQueries>,
    )
  // Waits until the question is on screen, so that the next person does not sit down before it has
  // been taken.
  const ask = async (question: string) => {
    fireEvent.click(screen.getByText('Ask Question'))
    fireEvent.change(screen.getByLabelText(/Your Question/i), { target: { value: question } })
    fireEvent.click(screen.getByRole('button', { name: 'Submit Question' }))
    await screen.findByText(question)
  }
  const asked = 'What will my divorce cost?'
  sitDown('Ann')
  await ask(asked)
  cleanup()
  sitDown('Bob')
  // This text has to be awaited first: right after rendering, the question would be absent simply
  // because nothing has loaded.
  await screen.findByText('No questions shared yet. Ask yours!')
  expect(screen.queryByText(asked)).toBeNull()
  cleanup()
  // The same name without an id counts as the same person, who gets the question back.
  sitDown('Ann')
  await screen.findByText(asked)
  cleanup()
  // A clinic's patients may have one name.
  sitDown('Ann', 'guest-2')
  await screen.findByText('No questions shared yet. Ask yours!')
  expect(screen.queryByText(asked)).toBeNull()
  // With an id, the asker still sees the new question in the open panel, but its words must not
  // reach the browser's storage.
  await ask('Is it contagious?')
  expect(localStorage.getItem('halvo-own-questions'), 'what stays on the tablet').not.toContain('contagious')
})

it.each([
  ['the room does not take it', false, ['prepare', 'publish', 'remove']],
  ['the host closes the preview meanwhile', true, ['prepare', 'remove']],
])('withdraws a publication when %s', async (_, closes, steps) => {
  // Records the requests, whose `qa_stage_action` tells the steps apart.
  const sent = fakeApiAnswer(QUESTION)
  const stage = new QuestionStage(createLive(DISCONNECTED.get()), 'demo')
  stage.preview.set(toStageQuestion(QUESTION))
  // Not awaited yet, so the preview can be closed while the first step is still under way. In that
  // case 'publish' must be missing, yet 'remove' still has to undo what 'prepare' began.
  const going = stage.goLive()
  if (closes) stage.preview.set(null)
  await going
  expect(sent.map(({ body }) => (body as { qa_stage_action: string }).qa_stage_action)).toEqual(steps)
})

it('shares or deletes no question that a vote has just brought under the finger', async () => {
  const second = { ...QUESTION, id: 'q2', question: 'When?', votes: 0 }
  // The fake reads this variable at each request, so a new value stands for a change on the
  // server.
  let questions = [QUESTION, second]
  const sent = fakeApi({ '*': () => ({ sessionStartedAt: '1', questions }) })
  const queries = new QueryClient()
  const room = createLive({ ...DISCONNECTED.get(), socketStartedAt: 1 })
  render(
    <MeetingStateContext value={room}>
      <QueryClientProvider client={queries}>
        <QaManagementPanel
          folderId="demo"
          publication={{ meetingStartMs: 1, publicationStartMs: 1 }}
          onDisplayQuestion={() => {}}
          onAnswered={() => {}}
        />
      </QueryClientProvider>
    </MeetingStateContext>,
  )
  // Looks the buttons up anew each time, since the first one belongs to another question after the
  // list has moved.
  const bins = () => screen.getAllByRole<HTMLButtonElement>('button', { name: /^Delete question/ })
  await vi.waitFor(() => expect(bins()[0]?.getAttribute('aria-label')).toContain('Why?'))
  // Five votes against one lift "When?" from second to first place.
  questions = [QUESTION, { ...second, votes: 5 }]
  await queries.invalidateQueries()
  await vi.waitFor(() => expect(bins()[0]?.getAttribute('aria-label')).toContain('When?'))
  const deletions = () => sent.filter(({ method }) => method === 'DELETE').length
  // Pressed as soon as the new order is visible, which is the moment a host aiming at "Why?" would
  // hit the wrong card.
  fireEvent.click(bins()[0]!)
  expect(deletions()).toBe(0)
  // Presses again until one gets through, which shows that the guard wears off and needs no fixed
  // waiting time here.
  await vi.waitFor(() => {
    fireEvent.click(bins()[0]!)
    expect(deletions()).toBe(1)
  })
})

it('shows a host who writes an answer that a colleague was faster, and keeps theirs if nothing was written', async () => {
  // Replaced further down to play the colleague; the fake hands out whatever it holds at the time.
  let question: object = QUESTION
  const sent = fakeApi({ '*': () => ({ sessionStartedAt: '1', questions: [question] }) })
  const queries = new QueryClient()
  render(
    <MeetingStateContext value={createLive({ ...DISCONNECTED.get(), socketStartedAt: 1 })}>
      <QueryClientProvider client={queries}>
        <QaManagementPanel
          folderId="demo"
          publication={{ meetingStartMs: 1, publicationStartMs: 1 }}
          onDisplayQuestion={() => {}}
          onAnswered={() => {}}
        />
      </QueryClientProvider>
    </MeetingStateContext>,
  )
  // This is the button on the card, which opens the dialog while the question is still pending.
  fireEvent.click(await screen.findByRole('button', { name: 'Mark Answered' }))
  question = { ...QUESTION, status: 'answered', answer_text: 'Because.' }
  await queries.invalidateQueries()
  // The answer appears in the dialog although the question has just left the pending list.
  await screen.findByText(/“Because.”/)
  // Now the dialog's own button is meant, as the card has gone with its question. Nothing was
  // typed, so the stored answer has to be sent back unchanged.
  fireEvent.click(screen.getByRole('button', { name: 'Mark Answered' }))
  const answer = () => sent.find(({ method }) => method === 'PUT')?.body
  await vi.waitFor(() => expect(answer()).toMatchObject({ answer_text: 'Because.' }))
})
