/*
 * Lists the announcements for staff and lets those with write access publish, take down, edit and
 * delete them. The page component owns the query, the open editor and one shared set of row
 * actions, and hands them to the rows. After a change, both this list and the News Bar's own query
 * are invalidated, so the two stay in step. Readers without write access get the same list with a
 * notice and no buttons.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Eye, EyeOff, Megaphone, Pencil, Plus, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { MINUTE_MS } from '@protocol/durations'
import type { StaffAnnouncement } from '@protocol/staff'
import { useAction } from '@/components/actions/useAction'
import { announcementStyleOf } from '@/components/chrome/announcements/announcementStyles'
import { CHROME_BAR_TONES } from '@/components/chrome/ChromeBar'
import { TableRowAction } from '@/components/tables/TableRowAction'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { serverNow } from '@/lib/time/serverNow'
import { toast } from '@/lib/toasts/toast'
import { platformAdminApi } from '../client'
import type { StaffTabProps } from '../frame/tabs'
import { AdminActionButton } from '../kit/controls'
import { formatAdminDateTime } from '../kit/formats'
import { AdminPanelHeader } from '../kit/headers'
import { AdminList } from '../kit/lists'
import { AnnouncementEditorDialog } from './AnnouncementEditorDialog'
import { getAnnouncementState } from './announcementForm'

/**
 * The query below and the reload after a change share this key, so they must stay the same.
 */
const LIST_KEY = ['platform-admin', 'announcements']
/** The News Bar above this page, which shows a change at once. */
const BAR_KEY = ['platform-announcements']

function describeLive(t: Translate, announcements: readonly StaffAnnouncement[]): string {
  // Counts the is_live flag that comes with each record instead of comparing dates here. None and
  // one have texts of their own; three live ones give "3 announcements live right now".
  const count = announcements.filter(({ is_live }) => is_live).length
  if (count === 0) return t('Nothing live right now')
  return count === 1
    ? t('1 announcement live right now')
    : t('{count} announcements live right now', { count })
}

function AnnouncementItem({
  announcement,
  children,
}: {
  announcement: StaffAnnouncement
  /**
   * The buttons of the row, or nothing for a reader without write access.
   */
  children: ReactNode
}) {
  const t = useTranslation()
  const { message, starts_at, expires_at, link_url, dismissible } = announcement
  const state = getAnnouncementState(announcement)
  // The style holds its icon as a component. Written as `style.icon` in JSX, the dotted name is
  // taken as a component even though it is in lower case.
  const style = announcementStyleOf(announcement.variant)
  const { bar, ink } = CHROME_BAR_TONES[style.tone]
  // A missing date leaves a falsy entry, which the filter drops. With both dates the line has two
  // parts and a separator; with just an expiry it has one part and no separator; with neither, no
  // line is drawn.
  const facts = [
    starts_at && t('Starts {startsAt}', { startsAt: formatAdminDateTime(starts_at) }),
    expires_at && t('Auto-hides {expiresAt}', { expiresAt: formatAdminDateTime(expires_at) }),
  ].filter(Boolean)
  return (
    <li className="flex flex-wrap items-center gap-x-6 gap-y-3 p-4">
      <div className="flex min-w-0 flex-1 basis-72 flex-col gap-2">
        <p className="flex flex-wrap gap-1.5">
          <Badge variant={state.tone}>{t(state.label)}</Badge>
          <Badge variant="secondary" className={bar}>
            <style.icon aria-hidden className={ink} />
            {t(style.label)}
          </Badge>
          <Badge variant="outline">{t('All users')}</Badge>
          {!dismissible && <Badge variant="outline">{t('Back after a reload')}</Badge>}
        </p>
        <p className="text-sm font-medium wrap-anywhere">{message}</p>
        <div className="text-xs text-muted-foreground empty:hidden">
          {facts.length > 0 && <p>{facts.join(' · ')}</p>}
          {link_url && <p className="truncate">{t('Links to {link_url}', { link_url })}</p>}
        </div>
      </div>
      {children}
    </li>
  )
}

/** Publishing and deleting, each one at a time for the whole list. */
function useRowActions(reread: () => Promise<unknown>) {
  const t = useTranslation()
  // The row that asks for confirmation, or null. Asking in another row moves the question there,
  // so two rows cannot wait for a confirmation together.
  const [confirmingId, setConfirmingId] = useState<string | null>(null)
  // Flips the state that the row showed when clicked, then picks a message from the dates, since
  // publishing does not always mean that users see the announcement.
  const toggle = useAction(async ({ id, is_active, starts_at, expires_at }: StaffAnnouncement) => {
    // The lists are read again after a failure too, as the row may be out of date. The action
    // waits for that reload, so the buttons stay busy until then, and a failed request still skips
    // the messages below.
    await platformAdminApi.updateAnnouncement(id, { is_active: !is_active }).finally(reread)
    // Here is_active is the value before the change, so true means it was just taken down. The end
    // is tested before the start: at 10:05 an end of 10:00 gives the warning, and a start of 12:00
    // with no end gives "scheduled". Server time is used, so a wrong clock on the device does not
    // change the message.
    if (is_active) toast.success(t('Announcement taken down'))
    else if (expires_at && Date.parse(expires_at) <= serverNow())
      toast.warning(t('Nobody sees this announcement: its time is over. Edit it to show it again.'))
    else if (starts_at && Date.parse(starts_at) > serverNow()) toast.success(t('Announcement scheduled'))
    else toast.success(t('Announcement published'))
  })
  // A successful delete removes the row with the reload. After a failure confirmingId is
  // unchanged, so the Confirm button remains and can be pressed again.
  const remove = useAction((id: string) => platformAdminApi.deleteAnnouncement(id).finally(reread), {
    done: t('Announcement deleted'),
  })
  return { toggle, remove, confirmingId, setConfirmingId }
}

interface RowButtonsProps {
  announcement: StaffAnnouncement
  /**
   * The same object for each row, so a running publish or delete disables that button in the whole
   * list.
   */
  actions: ReturnType<typeof useRowActions>
  onEdit: () => void
}

function RowButtons({
  announcement,
  actions: { toggle, remove, confirmingId, setConfirmingId },
  onEdit,
}: RowButtonsProps) {
  const t = useTranslation()
  const { id, is_active } = announcement
  // Deleting takes two steps: the bin button only marks this row, and the Confirm button that
  // replaces it sends the request. Cancel brings the bin back.
  return (
    <div className="flex flex-wrap items-center gap-1.5">
      <AdminActionButton
        size="sm"
        icon={is_active ? EyeOff : Eye}
        label={is_active ? t('Take down') : t('Publish')}
        disabled={toggle.isBusy}
        onClick={() => void toggle.run(announcement)}
      />
      <AdminActionButton size="sm" icon={Pencil} label={t('Edit')} onClick={onEdit} />
      {confirmingId === id ? (
        <>
          <Button
            size="sm"
            variant="destructive"
            disabled={remove.isBusy}
            onClick={() => void remove.run(id)}
          >
            {t('Confirm')}
          </Button>
          <Button size="sm" variant="ghost" onClick={() => setConfirmingId(null)}>
            {t('Cancel')}
          </Button>
        </>
      ) : (
        <TableRowAction
          iconOnly
          tone="danger"
          icon={Trash2}
          label={t('Delete')}
          onClick={() => setConfirmingId(id)}
        />
      )}
    </div>
  )
}

/** The announcements that the News Bar shows, has shown and will show. */
export default function PlatformAnnouncements({ canWrite }: StaffTabProps) {
  const t = useTranslation()
  const cache = useQueryClient()
  const query = useQuery({
    queryKey: LIST_KEY,
    queryFn: platformAdminApi.announcements,
    // An announcement can start or expire while the list is open.
    refetchInterval: MINUTE_MS,
  })
  // Three states: null is closed, an empty object opens the editor for a new announcement, and one
  // with an announcement edits it. The dialog is unmounted when closed, so each opening starts
  // with a fresh form.
  const [editor, setEditor] = useState<{ announcement?: StaffAnnouncement } | null>(null)
  // Returns a promise that covers both queries, which the row actions wait for. The editor's
  // onSaved starts the same reload without waiting.
  const reread = () =>
    Promise.all([LIST_KEY, BAR_KEY].map((queryKey) => cache.invalidateQueries({ queryKey })))
  const actions = useRowActions(reread)
  // Empty until the first answer, so the code below needs no check. The header tests query.data
  // itself, so it does not claim that nothing is live while the list is still loading.
  const announcements = query.data?.announcements ?? []
  // The hint to create one is left out for readers who have no button for it.
  const words = {
    loading: t('Loading announcements'),
    failed: t('Announcements failed to load'),
    empty: t('No announcements yet'),
    emptyMessage: canWrite ? t('Create one to show a live news bar to your users.') : undefined,
  }
  return (
    <>
      <AdminPanelHeader
        query={query}
        title={t('News Bar')}
        subtitle={query.data && describeLive(t, announcements)}
      >
        {canWrite && (
          <Button onClick={() => setEditor({})}>
            <Plus aria-hidden />
            {t('New News Bar')}
          </Button>
        )}
      </AdminPanelHeader>
      {!canWrite && (
        <Alert severity="info" role="note">
          {t('Read-only: only super admins and admins can publish, edit, or take down announcements.')}
        </Alert>
      )}
      <AdminList query={query} isEmpty={announcements.length === 0} emptyIcon={Megaphone} words={words}>
        <ul className="divide-y rounded-xl border bg-card">
          {announcements.map((announcement) => (
            <AnnouncementItem key={announcement.id} announcement={announcement}>
              {canWrite && (
                <RowButtons
                  announcement={announcement}
                  actions={actions}
                  onEdit={() => setEditor({ announcement })}
                />
              )}
            </AnnouncementItem>
          ))}
        </ul>
      </AdminList>
      {editor && (
        <AnnouncementEditorDialog {...editor} onClose={() => setEditor(null)} onSaved={() => void reread()} />
      )}
    </>
  )
}
