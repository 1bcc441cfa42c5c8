import type { DueKind, DueWork } from './dueWork'
import { nextPiece } from './inPieces'

/**
 * Due work for a long list, such as mails to all registrants. `doRound` does as much of it as makes nobody wait, and
 * answers what is left. The first round is done at once, the others with everybody else's work in between. What a round
 * stores is stored with what is left: after a crash the next one goes on from there.
 */
export const handleInRounds = <Subject extends object>(
  due: DueWork,
  kind: DueKind<Subject & { isLaterRound?: boolean }>,
  doRound: (subject: Subject) => Subject | null,
) =>
  due.handle(kind, (subject) => {
    const work = () => {
      const left = doRound(subject)
      if (left) due.add(kind, { ...left, isLaterRound: true })
    }
    return subject.isLaterRound ? nextPiece().then(() => work) : work()
  })
