import { useState } from 'react'
import { recordOf } from '@protocol/fields'
import { followChosen } from '../../records/designed/keepOptionVotes'

type Phase = { at: 'open'; refusal?: 'already' | 'failed' } | { at: 'sending' } | { at: 'voted' }

interface BallotFacts {
  /** Missing in previews, where a vote counts at once. */
  send?: (optionIndices: number[]) => Promise<void> | void
  isMultiple: boolean
  hasVoted: boolean
  /** The words of the options. */
  answers: readonly string[]
}

/** What a viewer has chosen in a poll, and whether their vote is sent and counted. */
export function useBallot({ send, isMultiple, hasVoted, answers }: BallotFacts) {
  const [phase, setPhase] = useState<Phase>({ at: hasVoted ? 'voted' : 'open' })
  const [chosen, setChosen] = useState<number[]>([])

  // The host may change the options while people are choosing.
  const [knownAnswers, setKnownAnswers] = useState(answers)
  if (answers.join('\n') !== knownAnswers.join('\n')) {
    setKnownAnswers(answers)
    setChosen(followChosen(knownAnswers, answers)(chosen))
  }

  const cast = async (indices: number[]) => {
    setChosen(indices)
    setPhase({ at: 'sending' })
    try {
      await send?.(indices)
      setPhase({ at: 'voted' })
    } catch (failure) {
      if (!isMultiple) setChosen([])
      setPhase({ at: 'open', refusal: recordOf(failure).code === 'ALREADY_VOTED' ? 'already' : 'failed' })
    }
  }
  const tick = (index: number) => {
    setChosen(chosen.includes(index) ? chosen.filter((other) => other !== index) : [...chosen, index])
    setPhase({ at: 'open' })
  }

  const isOpen = phase.at === 'open'
  const press = (index: number) => (isMultiple ? tick(index) : void cast([index]))
  return {
    phase,
    chosen,
    press: isOpen ? press : undefined,
    submit: isOpen && chosen.length > 0 ? () => void cast(chosen) : undefined,
  }
}
