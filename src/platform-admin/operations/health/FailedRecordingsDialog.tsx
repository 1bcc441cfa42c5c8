/*
 * Shows up to 20 failed recordings in a dialog whose opening and closing is controlled by its
 * parent. The query waits until the dialog is open, so keeping it mounted while closed costs no
 * request. List, loading, failure and empty states share the one query.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck } from 'lucide-react'
import { ErrorText } from '@/components/ui/ErrorText'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { platformAdminApi } from '../../client'
import { formatAdminDateTime } from '../../kit/formats'
import { AdminList } from '../../kit/lists'

/** The latest recordings that failed, with the reason of each. */
export function FailedRecordingsDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const t = useTranslation()
  // The key begins like that of the health page, so invalidating the health key in React Query
  // also reaches this list. The open flag is left out of the key, so reopening can show the cached
  // rows at once.
  const query = useQuery({
    queryKey: ['platform-admin', 'health', 'failed-recordings'],
    queryFn: () => platformAdminApi.failedRecordings({ limit: 20 }),
    enabled: open,
  })
  // Closed, loading and failed all give an empty list here, so AdminList needs the query too in
  // order to choose the right words.
  const recordings = query.data?.recordings ?? []
  const words = {
    loading: t('Loading failed recordings'),
    failed: t('Failed to load failed recordings'),
    empty: t('No failed recordings found'),
  }
  // A recording without a user or meeting still gets its row, with placeholder words. The reason
  // is translated and appears just when there is one.
  return (
    <TitledDialog
      isOpen={open}
      title={t('Recent Failed Recordings')}
      description={t('The most recent recordings that finished in a failed state, newest first.')}
      onClose={onClose}
      className="max-h-[80dvh] overflow-y-auto sm:max-w-2xl"
    >
      <AdminList query={query} isEmpty={recordings.length === 0} emptyIcon={CircleCheck} words={words}>
        <ul className="flex flex-col gap-2">
          {recordings.map(({ id, name, createdAt, user, meetingId, reason }) => (
            <li key={id} className="flex flex-col gap-1 rounded-lg border p-3 wrap-anywhere">
              <p className="flex flex-wrap items-baseline justify-between gap-x-4">
                <span className="text-sm font-semibold">{name}</span>
                <span className="text-xs text-muted-foreground">{formatAdminDateTime(createdAt)}</span>
              </p>
              <p className="text-xs text-muted-foreground">
                {user?.email || t('Unknown user')} {t('· meeting')} {meetingId || t('unknown')}
              </p>
              {reason && <ErrorText>{t(reason)}</ErrorText>}
            </li>
          ))}
        </ul>
      </AdminList>
    </TitledDialog>
  )
}
