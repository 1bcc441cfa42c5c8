/*
 * Shows the assistant as one row among the people, with her orb, her status and, where allowed,
 * buttons that pause, resume or remove her. The row holds no state about her: `isPaused` and
 * `status` come in as props, so a command that succeeds shows up when the parent passes new
 * values. Both buttons send their command through the same `run`, so one running command disables
 * the two of them. Removing asks for confirmation first, while pausing and resuming start at once.
 */
import { ChevronRight, Pause, Play, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { useAction } from '@/components/actions/useAction'
import { confirmDialog, type ConfirmDialogConfig } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { useReadPress } from '@/lib/time/useReadPress'
import { toast } from '@/lib/toasts/toast'
import { IconActionButton } from '../quick-actions/IconActionButton'

type Command = () => Promise<{ ok?: boolean } | null | undefined>

interface OxaPresenceRowProps {
  /** The assistant's orb, 32 px wide. */
  orb: ReactNode
  /** What she is doing, in English. */
  status: string
  isPaused: boolean
  invitedByName?: string | null
  /** Absent for those who cannot command her. */
  onOpen?: () => void
  /** Absent for those who do not manage the room. */
  commands?: Record<'pause' | 'resume' | 'dismiss', Command>
}

const REMOVE_OXA: ConfirmDialogConfig = {
  title: text('Remove Oxa from the room?'),
  description: text('Her notes, board and to-dos stay saved.'),
  confirmLabel: text('Remove Oxa'),
  cancelLabel: text('Keep Oxa'),
  tone: 'warning',
}

/** The assistant among the people; mount it in the panel's `assistantRow` while she is in the room. */
export function OxaPresenceRow({
  orb,
  status,
  isPaused,
  invitedByName,
  onOpen,
  commands,
}: OxaPresenceRowProps) {
  const t = useTranslation()
  // A command counts as done only when it answers with `ok: true`. A rejected promise is turned
  // into null here, so a failure, an empty answer and `ok: false` all end in the same toast and
  // nothing is thrown on to the button. Success is silent.
  const { run, isBusy } = useAction(async (command: Command) => {
    const outcome = await command().catch(() => null)
    if (outcome?.ok !== true) toast.error(t("That didn't go through. Try again."), { duration: 3_500 })
  })
  // The first argument changes together with the button's label, icon and command, since all of
  // them follow `isPaused`. Keep them tied to the same value if another state is added.
  const press = useReadPress(String(isPaused), isBusy)
  // Falsy when there is no name or the name is 'auto', and the filter below then drops it along
  // with its dot. With the status "Listening" and the name "Sam" the line reads "Listening ·
  // Invited by Sam"; with 'auto' it is just "Listening".
  const invitation =
    invitedByName && invitedByName !== 'auto' && t('Invited by {name}', { name: invitedByName })
  const presence = (
    <>
      {orb}
      <span className="min-w-0 grow text-left">
        <span className="block text-sm font-medium">{t('Oxa')}</span>
        <span className="block truncate text-xs text-muted-foreground">
          {[t(status), invitation].filter(Boolean).join(' · ')}
        </span>
      </span>
    </>
  )
  return (
    <div className="flex h-13 items-center gap-1 pr-1 pl-2">
      {onOpen ? (
        <button
          type="button"
          aria-label={t('Open Oxa')}
          className="focus-ring flex min-w-0 grow items-center gap-3 rounded-lg"
          onClick={onOpen}
        >
          {presence}
          <ChevronRight aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        </button>
      ) : (
        <div className="flex min-w-0 grow items-center gap-3">{presence}</div>
      )}
      {commands && (
        <>
          <IconActionButton
            variant="ghost"
            label={isPaused ? t('Resume Oxa') : t('Pause Oxa')}
            disabled={isBusy}
            onClick={() => press(() => run(isPaused ? commands.resume : commands.pause))}
          >
            {isPaused ? <Play aria-hidden /> : <Pause aria-hidden />}
          </IconActionButton>
          <IconActionButton
            variant="ghost"
            label={t('Remove Oxa')}
            disabled={isBusy}
            onClick={() =>
              void confirmDialog(REMOVE_OXA).then((isSure) => (isSure ? run(commands.dismiss) : undefined))
            }
          >
            <X aria-hidden />
          </IconActionButton>
        </>
      )}
    </div>
  )
}
