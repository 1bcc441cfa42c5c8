import type { DueKind, DueWork } from './dueWork'
import { letOthersWork } from './inPieces'

/**
 * For due work with a long list, such as mails to all registrants. `doRound` does a part that takes
 * only a moment, and returns the rest. The first round runs at once, the others with other work in
 * between.
 * Each round is stored together with the rest. After a crash, the work continues there.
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
    return subject.isLaterRound ? letOthersWork().then(() => work) : work()
  })
