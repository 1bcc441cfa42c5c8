/*
 * Lists share links with their holders and puts the actions for a link at the end of its row. The
 * actions that change something go through the link manager of the link's own event, while copying
 * and the QR image need only its address. The table sets the columns itself; callers bring the
 * rows and, if they like, details below a row and one more column.
 */
import { Copy, Mail, QrCode, Trash2 } from 'lucide-react'
import { useAction } from '@/components/actions/useAction'
import { DataTable, type DataTableColumn, type DataTableProps } from '@/components/tables/DataTable'
import { RowActions, TableRowAction } from '@/components/tables/TableRowAction'
import { useTranslation } from '@/lib/language/translate'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { toast } from '@/lib/toasts/toast'
import { buildShareLinkUrl, holderOf, type ShareLink, useLinkManager } from './shareLinks'
import { TrackBadge } from './TrackBadge'

function LinkActions({ link }: { link: ShareLink }) {
  const t = useTranslation()
  const manage = useLinkManager(link.event_id)
  // The address is built once for the clipboard and the QR image, so both lead to the same page.
  const [url, isFirstTier] = [buildShareLinkUrl(link), link.holder_type === 'tier1']
  // The result tells whether copying worked, and either way a toast says so.
  const copy = async () =>
    (await copyTextWithFallback(url))
      ? toast.success(t('Copied'))
      : toast.error(t('Unable to copy to clipboard'))
  // The command's `link_id` is filled with the record's `id`. The link has a `link_id` field of
  // its own, which is not the one sent here.
  const resend = useAction(() => manage('resend_notification', { link_id: link.id }), {
    done: t('Notification resent'),
  })
  // Removing a link of the second tier gives no message of its own; only the first tier has one.
  const remove = useAction(() => manage('remove', { link_id: link.id }), {
    done: isFirstTier ? t('Link removed') : undefined,
  })
  // The code for the image is loaded on the first click. The token names the file: "abc" gives
  // "qr-abc.png".
  const downloadQr = useAction(async () => {
    const { downloadQrImage } = await import('./downloadQrImage')
    downloadQrImage(url, `qr-${link.token}.png`)
  })
  return (
    <RowActions>
      <TableRowAction iconOnly tone="ghost" icon={Copy} label={t('Copy link')} onClick={copy} />
      {isFirstTier && (
        <>
          <TableRowAction
            iconOnly
            tone="ghost"
            icon={Mail}
            label={t('Resend email')}
            onClick={() => resend.run()}
          />
          <TableRowAction
            iconOnly
            tone="ghost"
            icon={QrCode}
            label={t('Download QR')}
            onClick={() => downloadQr.run()}
          />
        </>
      )}
      <TableRowAction
        iconOnly
        tone="danger"
        icon={Trash2}
        label={t('Remove')}
        confirmation={{
          title: t('Remove the link of {holder_name}?', { holder_name: holderOf(link) }),
          description: t(
            'Where it has been shared, it still opens the page, but nobody who registers by it is credited to them any more. What it has brought leaves the leaderboard, too: if you still owe them a share, export that first. Add the same address again, and the link counts again.',
          ),
        }}
        onClick={() => remove.run()}
      />
    </RowActions>
  )
}

/**
 * Only these three props of DataTable can be passed on, so a caller cannot replace the columns or
 * the row key.
 */
interface ShareLinksTableProps extends Pick<DataTableProps<ShareLink>, 'label' | 'rows' | 'detailsOf'> {
  /** Stands before the actions. */
  extraColumn?: DataTableColumn<ShareLink>
}

/** Links of one tier with their holders. */
export function ShareLinksTable({ extraColumn, ...table }: ShareLinksTableProps) {
  const t = useTranslation()
  // The extra column stands between the token and the actions; without one, an empty list is
  // spread and no gap is left.
  const columns: DataTableColumn<ShareLink>[] = [
    {
      key: 'name',
      label: t('Name'),
      kind: 'primary',
      className: 'font-medium',
      // An empty name gets the dash as well as a missing one, which `??` would not do. Names are
      // optional when a link is created.
      render: (link) => link.holder_name || '—',
    },
    {
      key: 'email',
      label: t('Email'),
      className: 'text-muted-foreground',
      render: (link) => link.holder_email,
    },
    { key: 'track', label: t('Track'), render: (link) => <TrackBadge track={link.track} /> },
    { key: 'token', label: t('Token'), render: (link) => <code className="text-xs">{link.token}</code> },
    ...(extraColumn ? [extraColumn] : []),
    { key: 'actions', label: t('Actions'), kind: 'actions', render: (link) => <LinkActions link={link} /> },
  ]
  // The id as key keeps the state of a row, such as a running action, with its link when other
  // rows come or go.
  return <DataTable {...table} columns={columns} rowKey={({ id }) => id} />
}
