/*
 * Presents the assistant while she is not in the room and carries a manager's invitation through
 * its stages. `invite` moves the state from 'none' to 'asking' and then to 'accepted' or
 * 'refused', and the orb, the button and the error text are all drawn from that one value. An
 * accepted invitation is not the end: the card waits to be replaced, and goes back to 'none' if it
 * is still there after the wait. People who can't manage the room get a hint to ask a host in
 * place of the button.
 */
import { ListChecks, NotebookPen, SlidersHorizontal, Workflow } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { OxaOrb } from '../../face/OxaOrb'
import { oxaJoinErrorText } from '../../face/oxaRefusals'
import type { OxaLive } from '../useOxaLive'

/**
 * The assistant's arrival replaces this card within this time. Until then the button stays busy.
 */
const ARRIVAL_WAIT_MS = 1_500
/**
 * The step between the entrances of the abilities: the four rows start after 0, 60, 120 and 180
 * ms.
 */
const STAGGER_MS = 60

/**
 * The words also serve as the rows' React keys, so no two abilities may have the same text.
 */
const ABILITIES = [
  { Icon: NotebookPen, words: text('Takes notes and writes the recap') },
  { Icon: ListChecks, words: text('Keeps ideas, to-dos and decisions') },
  { Icon: Workflow, words: text('Draws diagrams and plans') },
  { Icon: SlidersHorizontal, words: text('Runs the room, once a host says yes') },
]

/**
 * Only a refusal carries a code, so the compiler allows reading `code` only after a check that
 * `at` is 'refused'.
 */
type Invitation = { at: 'none' | 'asking' | 'accepted' } | { at: 'refused'; code: string }

/** Introduces the assistant, and lets a host invite her. */
export function OxaMeetCard({ oxa }: { oxa: Pick<OxaLive, 'isManager' | 'leftReason' | 'invite'> }) {
  const t = useTranslation()
  const [invitation, setInvitation] = useState<Invitation>({ at: 'none' })
  // Covers the wait for the answer and the wait for her arrival, so the button doesn't become
  // usable for a moment between the two.
  const isJoining = invitation.at === 'asking' || invitation.at === 'accepted'
  // Makes the button usable again if she was accepted but has not replaced the card in time. The
  // cleanup drops the timer when the card goes away first, which is the usual end.
  useEffect(() => {
    if (invitation.at !== 'accepted') return undefined
    const timer = setTimeout(() => setInvitation({ at: 'none' }), ARRIVAL_WAIT_MS)
    return () => clearTimeout(timer)
  }, [invitation])
  // Going to 'asking' first also removes the error text of an earlier refusal. A refusal without a
  // code gets 'failed', so `oxaJoinErrorText` has a code to look up.
  const invite = async () => {
    setInvitation({ at: 'asking' })
    const { ok, code = 'failed' } = await oxa.invite()
    setInvitation(ok ? { at: 'accepted' } : { at: 'refused', code })
  }
  // The remark that she left is for managers, as they can invite her back. It is left out when she
  // went because the meeting ended, and while a new invitation is under way.
  return (
    <div className="m-auto flex w-full max-w-sm flex-col items-center gap-5 px-6 py-8 text-center">
      <OxaOrb size={88} mood={isJoining ? 'thinking' : 'idle'} label="Oxa" />
      <div>
        <h3 className="text-xl font-semibold tracking-tight">{t('Meet Oxa')}</h3>
        <p className="mt-1.5 text-sm text-balance text-muted-foreground">
          {t('Your AI teammate for this meeting. She listens quietly and does what you ask.')}
        </p>
      </div>
      <ul className="flex w-full flex-col gap-2.5 rounded-xl border bg-card p-4 text-left text-sm">
        {ABILITIES.map(({ Icon, words }, index) => (
          <li
            key={words}
            className="flex items-center gap-3 motion-safe:animate-rise"
            style={{ animationDelay: `${index * STAGGER_MS}ms` }}
          >
            <Icon aria-hidden className="size-7 shrink-0 rounded-lg bg-primary/12 p-1.5 text-primary" />
            {t(words)}
          </li>
        ))}
      </ul>
      {oxa.isManager && oxa.leftReason && oxa.leftReason !== 'meeting_ended' && !isJoining && (
        <p className="text-xs text-muted-foreground">
          {t(
            'Oxa left. If there’s anything to recap, it shows up in this meeting’s history and Meeting Notes. You can invite her back any time.',
          )}
        </p>
      )}
      <div className="flex w-full flex-col gap-2.5">
        {oxa.isManager ? (
          <Button size="lg" disabled={isJoining} onClick={() => void invite()}>
            {isJoining && <Spinner />}
            {isJoining ? t('Oxa is joining…') : t('Invite Oxa')}
          </Button>
        ) : (
          <p className="text-sm font-medium">{t('Ask a host to invite Oxa.')}</p>
        )}
        {invitation.at === 'refused' && (
          <p role="alert" className="text-sm text-destructive">
            {t(oxaJoinErrorText(invitation.code))}
          </p>
        )}
        <p className="text-xs text-muted-foreground">{t('Everyone in the room sees when Oxa is here.')}</p>
      </div>
    </div>
  )
}
