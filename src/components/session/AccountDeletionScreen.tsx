/*
 * Shows one of three looks for an account deletion: running, completed or in need of attention.
 * useDeletionProgress keeps asking the server and gives the latest status, and each render derives
 * icon, title and message from it. Only a completed deletion offers a way out, the button back to
 * sign-in.
 */
import { CircleCheck, LoaderCircle, TriangleAlert } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation, text } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { clearAccountDeletionCompletedMark, type AccountDeletionStatus } from '@/lib/session/accountDeletion'
import { signOutCurrentUser } from '@/lib/session/endSession'
import { leaveForSignIn } from '@/lib/session/leaveForSignIn'
import { useDeletionProgress } from './useDeletionProgress'

const UNREACHABLE_TEXT = text(
  'We cannot check deletion status right now. You don’t need to submit deletion again. Reconnect or sign in again to check its status.',
)

/**
 * The attention look has no message of its own; the screen then takes one from the status or from
 * the running or completed look.
 */
const LOOKS = {
  running: {
    Icon: LoaderCircle,
    tone: 'text-muted-foreground [&_svg]:animate-spin motion-reduce:[&_svg]:animate-breathe',
    title: text('Deletion is in progress'),
    message: text(
      'You don’t need to try again. You can close this page; we’ll finish deleting your account automatically.',
    ),
  },
  completed: {
    Icon: CircleCheck,
    tone: 'text-success',
    title: text('Your account has been deleted'),
    message: text('Your account is gone. You don’t need to do anything else.'),
  },
  attention: {
    Icon: TriangleAlert,
    tone: 'text-warning',
    title: text('Deletion needs attention'),
  },
} as const

/**
 * The order counts: the completed mark is cleared first, and the page is left only once signing
 * out has finished.
 */
async function returnToSignIn(): Promise<void> {
  clearAccountDeletionCompletedMark()
  await signOutCurrentUser()
  leaveForSignIn()
}

interface AccountDeletionScreenProps {
  /**
   * When left out, the deletion is taken as pending until the first answer. Its own token is used
   * if `statusToken` is missing.
   */
  readonly initialStatus?: AccountDeletionStatus
  /** Lets the screen ask how far the deletion is without a session. */
  readonly statusToken?: string
}

/** Fills the page while an account is being deleted, and says when it is gone. */
export function AccountDeletionScreen({ initialStatus, statusToken }: AccountDeletionScreenProps) {
  const t = useTranslation()
  const { status, isUnreachable } = useDeletionProgress(initialStatus, statusToken)
  // Either the server asks for attention, or the last question brought no usable answer.
  const needsAttention = status.needsAttention || isUnreachable
  const stage = status.completed ? 'completed' : 'running'
  const { Icon, tone, title } = LOOKS[needsAttention ? 'attention' : stage]
  // An unreachable server comes first, because the status is then the last one known and its
  // message may be out of date. Otherwise the server's message wins, and an empty one gives way to
  // the text of the stage.
  const message = isUnreachable ? UNREACHABLE_TEXT : status.message || LOOKS[stage].message
  return (
    <main className="flex min-h-dvh flex-col items-center justify-center bg-background px-6 py-12 text-center text-foreground">
      <span className={cn('grid size-16 place-items-center rounded-2xl border bg-muted', tone)}>
        <Icon aria-hidden className="size-7" />
      </span>
      <h1 className="mt-7 text-2xl font-semibold tracking-tight text-balance">{t(title)}</h1>
      <p
        role={needsAttention ? 'status' : undefined}
        className="mt-2 max-w-md text-pretty wrap-anywhere text-muted-foreground"
      >
        {t(message)}
      </p>
      {status.completed && (
        <Button size="lg" className="mt-7 w-full max-w-xs" onClick={() => void returnToSignIn()}>
          {t('Back to sign in')}
        </Button>
      )}
    </main>
  )
}
