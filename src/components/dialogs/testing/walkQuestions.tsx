import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ReactElement } from 'react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { ConfirmDialogHost } from '../ConfirmDialogHost'
import { TextQuestionHost } from '../TextQuestionHost'

/** Something that can't be undone, and the question before it. */
export interface QuestionRow {
  /** The smallest piece of a screen that asks. What doesn't go to the API is noted with `note`. */
  shows: (note: (line: string) => void) => ReactElement
  /** The way to the question: what is pressed, and fields that are filled. By default the button of `asking`. */
  steps?: readonly (string | readonly [field: string, text: string])[]
  /** Absent where a press does it without a question. */
  no?: string
  yes: string
  /** All that "yes" sends: "METHOD /path" with the body as JSON, or the noted lines. */
  sends: readonly string[]
  /** What the API answers where `{}` isn't enough. */
  api?: Parameters<typeof fakeApi>[0]
}

function Asking<Actions>({
  use: useActions,
  ask,
}: {
  use: () => Actions
  ask: (actions: Actions) => unknown
}) {
  const actions = useActions()
  return <button onClick={() => void ask(actions)}>Ask</button>
}

/** For an action without its screen: a button "Ask" that calls it, with what the hook returns if it needs one. */
export const asking = <Actions,>(
  ask: (actions: Actions) => unknown,
  useActions: () => Actions = () => undefined as Actions,
) => <Asking use={useActions} ask={ask} />

const FIELDS = { selector: 'input, textarea' }

/** Menus and switches can lead to a question, too. */
const findControl = (name: string) =>
  vi.waitFor(() => {
    const [control] = ['menuitem', 'switch', 'radio', 'checkbox'].flatMap((role) =>
      screen.queryAllByRole(role, { name }),
    )
    return control ?? screen.getByRole('button', { name })
  })

async function answerWith(answer: string, { shows, steps = ['Ask'], api }: QuestionRow) {
  const noted: string[] = []
  const requests = fakeApi({ '*': () => ({}), ...api })
  render(
    <WithQueries>
      <MemoryRouter>
        <ConfirmDialogHost />
        <TextQuestionHost />
        {shows((line) => noted.push(line))}
      </MemoryRouter>
    </WithQueries>,
  )
  const sent = () => [
    ...noted,
    ...requests
      .filter(({ method }) => method !== 'GET')
      .map(({ method, path, body }) => [method, path, ...(body ? [JSON.stringify(body)] : [])].join(' ')),
  ]
  for (const step of steps)
    if (typeof step === 'string') await userEvent.click(await findControl(step))
    else fireEvent.change(await screen.findByLabelText(step[0], FIELDS), { target: { value: step[1] } })
  const button = await screen.findByRole('button', { name: answer })
  expect(sent(), 'sent before the answer').toEqual([])
  await userEvent.click(button)
  return sent
}

/** Answers each question once with "no", which must send nothing, and once with "yes", which must send exactly what its row says. */
export function walkQuestions(rows: Readonly<Record<string, QuestionRow>>): void {
  afterEach(() => {
    // A question that a failed test has left open would answer the next one.
    window.dispatchEvent(new PopStateEvent('popstate'))
    cleanup()
  })
  test.each(Object.entries(rows))('%s', async (_, row) => {
    for (const [answer, expected] of [
      [row.no, []],
      [row.yes, row.sends],
    ] as const) {
      if (!answer) continue
      const sent = await answerWith(answer, row)
      const check = () => expect(sent(), `sent after "${answer}"`).toEqual(expected)
      await vi.waitFor(check)
      // Something else might follow.
      await new Promise((resolve) => setTimeout(resolve, 20))
      check()
      cleanup()
    }
  })
}
