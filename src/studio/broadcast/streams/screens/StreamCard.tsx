/*
 * Shows one stream destination as a list item with its status, target figures, menu and output
 * settings. The stream comes in through props and is not changed here: edits to the settings,
 * removal and opening the configuration go to the caller's callbacks with the stream or its id.
 * Copying the address is handled on the spot and answered with a toast. The one piece of local
 * state is whether the settings are unfolded.
 */
import {
  CircleAlert,
  CircleCheck,
  Copy,
  EllipsisVertical,
  Pencil,
  Radio,
  Settings2,
  Trash2,
} from 'lucide-react'
import { useState } from 'react'
import { StreamPlatformTile } from '@/components/streaming/StreamPlatformIcon'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { translate, useTranslation } from '@/lib/language/translate'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { isStreamActive, STREAM_STATUS_LABELS } from '@/lib/streamPlatforms'
import { toast } from '@/lib/toasts/toast'
import type { LiveStreamDestination, StreamOutputConfig } from '../streamDestination'
import { StreamOutputSettings } from './StreamOutputSettings'

/**
 * Keyed by the status that StatusBadge works out. A status without an entry gets the neutral
 * outline badge.
 */
const BADGES = new Map([
  ['active', { variant: 'success', Icon: CircleCheck } as const],
  ['connecting', { variant: 'warning', Icon: CircleAlert } as const],
  ['error', { variant: 'destructive', Icon: CircleAlert } as const],
])

interface StreamCardProps {
  stream: LiveStreamDestination
  /**
   * Carries the id along with the change, so one handler can serve all the cards of a list.
   */
  onUpdate: (id: string, changes: { config: StreamOutputConfig }) => void
  onRemove: (id: string) => void
  onOpenConfig: (stream: LiveStreamDestination) => void
  /** Attendees are watching it, so it cannot be removed. */
  endsWithWebinar: boolean
}

function StatusBadge({ stream }: Pick<StreamCardProps, 'stream'>) {
  const t = useTranslation()
  // isStreamActive has the first say, so a stream it accepts gets the "active" badge whatever its
  // raw status is called. All others keep their own status for the lookups below.
  const status = isStreamActive(stream) ? 'active' : stream.status
  // An unknown status still renders: it gets the outline badge, and its raw text stands in for the
  // missing label.
  const { variant, Icon } = BADGES.get(status) ?? ({ variant: 'outline', Icon: Radio } as const)
  return (
    <Badge variant={variant}>
      <Icon aria-hidden />
      {t(STREAM_STATUS_LABELS[status] ?? status)}
    </Badge>
  )
}

/**
 * Prefers the address the stream is sent to and falls back to the one it is watched at. The menu
 * item is disabled when both are empty, so the last fallback mainly satisfies the type. The
 * outcome of the copy is awaited before a toast is chosen. The function is outside any component
 * and so uses translate instead of the hook.
 */
const copyAddress = async ({ streamUrl, playbackUrl }: LiveStreamDestination) =>
  (await copyTextWithFallback(streamUrl || playbackUrl || ''))
    ? toast.success(translate('Stream URL copied'))
    : toast.error(
        translate('Could not copy automatically. Open Edit Configuration to select the URL manually.'),
      )

/**
 * Editing and copying stay available during a webinar. Removal is replaced by an explanation when
 * endsWithWebinar is set, so the host learns why it is missing instead of facing a disabled item.
 */
function StreamMenu({ stream, onRemove, onOpenConfig, endsWithWebinar }: StreamCardProps) {
  const t = useTranslation()
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="icon" aria-label={t('Actions for {name}', { name: stream.name })}>
          <EllipsisVertical aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="max-w-64">
        <DropdownMenuItem onSelect={() => onOpenConfig(stream)}>
          <Pencil aria-hidden />
          {t('Edit Configuration')}
        </DropdownMenuItem>
        <DropdownMenuItem
          disabled={!stream.streamUrl && !stream.playbackUrl}
          onSelect={() => void copyAddress(stream)}
        >
          <Copy aria-hidden />
          {t('Copy Stream URL')}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        {endsWithWebinar ? (
          <p className="px-2 py-1.5 text-xs text-muted-foreground">
            {t('Your attendees are watching this stream. It stops when you end the webinar.')}
          </p>
        ) : (
          <DropdownMenuItem variant="destructive" onSelect={() => onRemove(stream.id)}>
            <Trash2 aria-hidden />
            {t('Remove Stream')}
          </DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * The defaults apply to undefined fields. An empty stats object therefore shows "--" viewers, "0
 * kbps" and 30 FPS.
 */
function StreamFigures({
  viewers,
  bitrate = 0,
  fps = 30,
}: Partial<NonNullable<LiveStreamDestination['stats']>>) {
  const t = useTranslation()
  // A viewer count of 0 is shown as 0, because ?? replaces null and undefined alone; with || or a
  // truth test it could pass for unknown. Numbers are grouped by the app's active language, not
  // the browser's. The labels are the React keys below, so their translations have to differ from
  // one another.
  const figures = [
    [t('Viewers'), viewers?.toLocaleString(getIntlLocale()) ?? '--'],
    [t('Bitrate'), `${bitrate} kbps`],
    [t('FPS'), fps],
  ]
  return (
    <>
      <dl className="grid grid-cols-3 gap-2">
        {figures.map(([name, value]) => (
          <div key={name}>
            <dt className="text-xs text-muted-foreground">{name}</dt>
            <dd className="text-sm font-medium tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      <p className="text-xs text-muted-foreground">{t('Bitrate and FPS are targets, not measurements.')}</p>
    </>
  )
}

/** One destination of the live stream: how it stands, and what can be done with it. */
export function StreamCard(props: StreamCardProps) {
  const t = useTranslation()
  const { stream, onUpdate } = props
  // The settings are mounted when unfolded and unmounted when folded, so any state inside them
  // that has not gone through onChange is lost on closing. A stream without a config is edited
  // from an empty one.
  const [areSettingsOpen, setAreSettingsOpen] = useState(false)
  return (
    <li className="flex flex-col gap-2.5 rounded-xl border bg-card p-3">
      <div className="flex items-center gap-1">
        <StreamPlatformTile platform={stream.platform} />
        <div className="ml-2 min-w-0 flex-1">
          <p className="truncate text-sm font-medium">{stream.name}</p>
          <p className="mt-0.5 flex items-center gap-2 text-xs text-muted-foreground">
            <StatusBadge stream={stream} />
            {stream.platform}
          </p>
        </div>
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Settings for {name}', { name: stream.name })}
          aria-expanded={areSettingsOpen}
          onClick={() => setAreSettingsOpen(!areSettingsOpen)}
        >
          <Settings2 aria-hidden />
        </Button>
        <StreamMenu {...props} />
      </div>
      {stream.notice && <p className="text-xs text-warning">{t(stream.notice)}</p>}
      {/* If the server reports other figures than planned, the planned ones would contradict
          its notice. */}
      {!stream.notice && isStreamActive(stream) && stream.stats && <StreamFigures {...stream.stats} />}
      {areSettingsOpen && (
        <StreamOutputSettings
          config={stream.config ?? {}}
          onChange={(config) => onUpdate(stream.id, { config })}
        />
      )}
    </li>
  )
}
