/*
 * Runs writePoll on whole requests and checks the options or the question that come out. Marks of
 * the right answer and a closing time limit must vanish, while lengths that are answers themselves
 * must stay.
 */
import { expect, it } from 'vitest'
import { writePoll } from './writePoll'

it.each([
  [
    'Quiz: how hot is the kiln? 900, 1240 (correct), 1500 degrees. 20 seconds',
    ['900', '1240', '1500 degrees'],
  ],
  ['Quiz: how hot is the kiln? 900, 1240 ✅, 1500', ['900', '1240', '1500']],
  ['Quiz: what is the capital of Peru? Lima [right answer], Quito', ['Lima', 'Quito']],
  ['Quiz: capital of Peru? Quito, Lima. The correct answer is Lima', ['Quito', 'Lima']],
  ['Poll: which way? Turn left, turn right', ['Turn left', 'Turn right']],
  ['Poll: how long a break? 5 minutes, 10 minutes, 20 minutes', ['5 minutes', '10 minutes', '20 minutes']],
])('puts the answers on stage, but not which of them is right: "%s"', (request, options) => {
  // Arrays have to match in length and order, so a leftover piece of a solution would fail as an
  // extra option.
  expect(writePoll(request).data).toMatchObject({ options })
})

it.each([
  ['Poll: Have you thrown clay before? Yes or no', 'Have you thrown clay before?'],
  ['Have the audience vote on the best glaze', 'The best glaze?'],
])('asks the whole question, without the words that only ask for a poll: "%s"', (request, question) => {
  expect(writePoll(request).data).toMatchObject({ question })
})
