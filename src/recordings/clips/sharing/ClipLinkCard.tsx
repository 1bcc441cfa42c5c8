/*
 * Draws one share link of a clip as a card and carries out what the user does with it. Copying and
 * sharing both pass through isReady, so a link without an address stops with a toast before
 * anything is copied, opened or recorded. Revoking and confirming go to the server first and call
 * onChanged only once that succeeded, which lets the parent reload the list. The card keeps no
 * copy of the link: what it shows comes from the link prop, apart from the brief copied mark and
 * the time it was mounted.
 */
import { Check, Copy, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { SHARE_NETWORKS, type ShareNetwork } from '@protocol/clips'
import { useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { translate, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { formatDayTime } from '@/lib/time/formats'
import { serverNow } from '@/lib/time/serverNow'
import { toast } from '@/lib/toasts/toast'
import { LinkField } from '../../sharing/LinkField'
import { useBriefly } from '../../sharing/useBriefly'
import { PlatformName } from '../clipMarks'
import type { RepurposedClip } from '../clipRecord'
import {
  CLIP_ACCESS_LEVELS,
  type ClipLink,
  confirmClipLink,
  recordShare,
  revokeClipLink,
  sharePageOf,
} from './clipLinks'

/**
 * Tells the user when the address is still empty, so callers just stop on false and show no
 * message of their own.
 */
function isReady({ address }: ClipLink): boolean {
  if (!address) toast.error(translate('Share token is not ready yet'))
  return address !== ''
}

/** Copies a link and says how that went. Returns whether it worked. */
async function copyLink(link: ClipLink, done: string): Promise<boolean> {
  // Has to come before the clipboard write, or an empty text would be copied and reported as a
  // success.
  if (!isReady(link)) return false
  if (await copyTextWithFallback(link.address)) {
    toast.success(done)
    return true
  }
  // Logs the id and not the address, because the address contains the token that opens the clip.
  logger.error('Clipboard write failed:', link.id)
  toast.error(translate('Could not copy the link automatically. Copy it from the field above.'))
  return false
}

/**
 * Hands the link to one network, then records that. For Instagram, which has no share page, the
 * link is copied instead, and a failed copy ends here with nothing recorded. For the others the
 * record says only that the share window was asked for, not that anything was posted.
 */
async function shareTo(network: ShareNetwork, link: ClipLink, clip: RepurposedClip) {
  if (!isReady(link)) return
  if (network !== 'instagram') {
    // Runs before the first await, while the browser still counts it as part of the click; after a
    // wait a popup blocker could stop it. With noopener the call returns null, so its result
    // cannot tell whether a window opened.
    window.open(sharePageOf(network, link.address, clip.title), '_blank', 'width=600,height=400,noopener')
  } else if (
    !(await copyLink(
      link,
      translate('Link copied! Open Instagram and paste it into your story, bio, or DM.'),
    ))
  )
    return
  await recordShare(clip.id, link.id, network)
}

interface ClipLinkCardProps {
  link: ClipLink
  clip: RepurposedClip
  /**
   * Reloads the links. The promise is chained onto revoking and confirming, so those actions last
   * until the reload is over.
   */
  onChanged: () => Promise<unknown>
}

/** One link of a clip: who may open it, how often it was, and the ways to hand it on. */
export function ClipLinkCard({ link, clip, onChanged }: ClipLinkCardProps) {
  const t = useTranslation()
  const [isCopied, showCopied] = useBriefly()
  // A rejected revoke skips onChanged, so the card stays in the list as it was.
  const revoke = useAction(() => revokeClipLink(link.id).then(onChanged), { done: t('Share link revoked') })
  const confirm = useAction(() => confirmClipLink(link.id).then(onChanged))
  const { level, viewCount: count, maxViews: max, viewerEmails, expiresAtMs } = link
  // serverNow is passed as a function, so React calls it once, on mount. Later renders compare
  // with that same moment, and a card that stays open does not turn to expired by itself.
  const [now] = useState(serverNow)
  // Null means the link has no end. An end equal to now already counts as expired.
  const hasExpired = expiresAtMs !== null && expiresAtMs <= now
  const { Icon, word } = CLIP_ACCESS_LEVELS[level]
  // Used only when there is no limit. With a count of 3 and a limit of 10 the card reads "3 / 10
  // views"; with a limit of 0 it reads "3 views", and a count of 1 gets its own singular text.
  const views = count === 1 ? t('1 view') : t('{count} views', { count })
  // The check mark appears only after a copy that worked; copyLink has already shown the toast in
  // either case.
  const copy = async () => (await copyLink(link, t('Link copied to clipboard!'))) && showCopied()
  return (
    <Card className="flex flex-col gap-3 p-4">
      <div className="flex items-center gap-3">
        <span className="grid size-9 shrink-0 place-items-center rounded-lg bg-primary/15 text-highlight">
          <Icon aria-hidden className="size-4" />
        </span>
        <div className="min-w-0 flex-1">
          <p className="text-sm font-medium">{t(word)}</p>
          <p className="text-xs text-muted-foreground tabular-nums">
            {max > 0 ? t('{count} / {max} views', { count, max }) : views} ·{' '}
            {hasExpired ? t('Expired') : t('Expires:')}{' '}
            {expiresAtMs === null ? t('Never') : formatDayTime(expiresAtMs)}
          </p>
        </div>
        <Button
          variant="ghost"
          size="icon"
          className="text-muted-foreground hover:text-destructive"
          aria-label={t('Revoke link')}
          title={t('Revoke link')}
          disabled={revoke.isBusy}
          onClick={() => void revoke.run()}
        >
          <Trash2 aria-hidden />
        </Button>
      </div>
      {viewerEmails.length > 0 && (
        <details className="text-xs">
          <summary className="focus-ring cursor-pointer rounded-sm text-muted-foreground">
            {viewerEmails.length === 1
              ? t('1 viewer left their email address')
              : t('{count} viewers left their email address', { count: viewerEmails.length })}
          </summary>
          <p className="mt-1.5 max-h-32 overflow-y-auto wrap-anywhere">{viewerEmails.join(', ')}</p>
        </details>
      )}
      {link.needsConfirmation && (
        <Alert
          severity="warning"
          title={t('This link is closed: it may show a visit, and we don’t know who made it.')}
        >
          <Button
            variant="outline"
            size="sm"
            className="mt-1"
            disabled={confirm.isBusy}
            onClick={() => void confirm.run()}
          >
            {t('Open the link')}
          </Button>
        </Alert>
      )}
      <LinkField aria-label={t('Share link')} value={link.address}>
        <Button variant="outline" size="icon" aria-label={t('Copy link')} onClick={() => void copy()}>
          {isCopied ? <Check aria-hidden className="text-success" /> : <Copy aria-hidden />}
        </Button>
      </LinkField>
      <div className="flex flex-wrap items-center gap-x-0.5">
        <span className="mr-1 text-xs text-muted-foreground max-sm:w-full">{t('Share to:')}</span>
        {SHARE_NETWORKS.map((network) => (
          <Button
            key={network}
            variant="ghost"
            size="sm"
            className="px-2"
            onClick={() => void shareTo(network, link, clip)}
          >
            <PlatformName platform={network} />
          </Button>
        ))}
      </div>
    </Card>
  )
}
