/*
 * Picks what the questions column shows: a notice without a room, the attendees' panel for people
 * who cannot manage the session, or the join link above the management panel. The room's id
 * decides the first case and is then handed on as the folder id. The asker's details reach only
 * the attendees' panel, the publication window and the callbacks only the host's.
 */
import { MessageCircleQuestion } from 'lucide-react'
import type { PublicationWindow, QaQuestion } from '@protocol/room/questions'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { EmptyState } from '@/components/ui/EmptyState'
import { useTranslation } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { toast } from '@/lib/toasts/toast'
import { AudienceQaPanel, type AudienceQaPanelProps } from './audience/AudienceQaPanel'
import { QaManagementPanel } from './host/QaManagementPanel'
import type { StageQuestion } from './stage/stageQuestion'

function JoinLink({ folderId }: { folderId: string }) {
  const t = useTranslation()
  // Encoding keeps the id in one piece inside the link: 'a/b' becomes 'a%2Fb' and adds no path
  // segment.
  const link = toPublicAppUrl(encodeURIComponent(folderId))
  return (
    <div className="flex shrink-0 flex-col gap-2 border-b p-3 sideways:hidden">
      <p className="px-1 text-xs text-muted-foreground">
        {t(
          'Attendees can submit and upvote questions from their viewer panel. Share the join link so they can drop in and ask.',
        )}
      </p>
      <div className="flex items-center rounded-lg border bg-field pl-3">
        <span title={link} className="min-w-0 flex-1 truncate font-mono text-xs">
          {link}
        </span>
        <CopyButton
          value={link}
          variant="ghost"
          size="icon"
          label={t('Copy attendee join link')}
          onOutcome={(isCopied) =>
            isCopied ? toast.success(t('Join link copied')) : toast.error(t('Could not copy link'))
          }
        />
      </div>
    </div>
  )
}

interface WebinarQaManagerProps extends Pick<
  AudienceQaPanelProps,
  'userName' | 'userEmail' | 'askerId' | 'typed'
> {
  /** Empty while no session is live. */
  currentRoomId: string
  canManageSession: boolean
  publication: PublicationWindow
  /** Puts a question on the stage as a preview that only this host sees. */
  onDisplayQuestion: (question: StageQuestion) => void
  onAnswered: (question: QaQuestion) => void
}

/** The questions of a room: to manage for those who run it, to ask and upvote for everybody else. It fills a column. */
export function WebinarQaManager({
  currentRoomId,
  canManageSession,
  publication,
  onDisplayQuestion,
  onAnswered,
  ...asker
}: WebinarQaManagerProps) {
  const t = useTranslation()
  // Comes before the question of who may manage, since both panels need a room id. The hook above
  // has to stay ahead of these early returns, so that it runs on every render.
  if (!currentRoomId)
    return (
      <EmptyState
        icon={MessageCircleQuestion}
        title={t('Q&A becomes available once the session is live.')}
        className="my-auto"
      />
    )
  // The rest props are just the four picked from the panel's own type; its other options keep
  // their defaults, so the list and the form are both there.
  if (!canManageSession) return <AudienceQaPanel fillHeight folderId={currentRoomId} {...asker} />
  // A fragment, so both parts become direct children of the surrounding column; the link block
  // keeps its height there.
  return (
    <>
      <JoinLink folderId={currentRoomId} />
      <QaManagementPanel
        folderId={currentRoomId}
        publication={publication}
        onDisplayQuestion={onDisplayQuestion}
        onAnswered={onAnswered}
      />
    </>
  )
}
