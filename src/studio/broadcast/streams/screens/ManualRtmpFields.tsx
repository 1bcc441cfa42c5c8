/*
 * Renders the server and key inputs for a stream that is set up by hand. The component keeps no
 * copy of what is typed: the parent passes the pair in, every edit goes back up as a new pair, and
 * the inputs show it once the parent passes it down again. The platform decides the ids of the
 * inputs and whether the default-server note and the dashboard link appear. Whether the key is
 * readable is the one piece of state held here.
 */
import { ExternalLink } from 'lucide-react'
import { useState } from 'react'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { STREAM_KEY_FIELD_ATTRIBUTES } from '@/components/fields/streamKeyFieldAttributes'
import { StreamKeyInput } from '@/components/fields/StreamKeyInput'
import { RevealKeyButton } from '@/components/streaming/RevealKeyButton'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { useTranslation } from '@/lib/language/translate'
import { DEFAULT_INGEST_URLS, STREAM_DASHBOARD_URLS, type StreamPlatform } from '@/lib/streamPlatforms'
import { toast } from '@/lib/toasts/toast'

export interface ManualRtmp {
  streamUrl: string
  streamKey: string
}

/**
 * The parent has to store what onChange reports and hand it back as values, or typing has no
 * visible effect. Each call carries both fields: an edit spreads the current pair and replaces one
 * half, so changing the URL keeps the key that was already entered.
 */
interface ManualRtmpFieldsProps {
  platform: StreamPlatform
  values: ManualRtmp
  isDisabled: boolean
  onChange: (values: ManualRtmp) => void
}

/** Server and key of a destination that is used once and never stored. */
export function ManualRtmpFields({ platform, values, isDisabled, onChange }: ManualRtmpFieldsProps) {
  const t = useTranslation()
  // The key starts hidden. The button that flips this, like the copy button, is rendered while the
  // key is non-empty.
  const [isRevealed, setIsRevealed] = useState(false)
  // The id prefixes the input ids that tie each label to its field, and it also looks up the
  // default server and the dashboard. Two of these forms for one platform on the same page would
  // share input ids.
  const { id } = platform
  const name = t(platform.name)
  // A platform without an entry here gets neither the link nor the hint, which serves as the
  // link's text.
  const dashboard = STREAM_DASHBOARD_URLS[id]
  const keyHint = t('Get your stream key from your {platform} dashboard', { platform: name })
  // CopyButton reports the outcome through this, so a failed copy tells the user to select the key
  // by hand.
  const tellCopy = (isCopied: boolean) =>
    isCopied
      ? toast.success(t('Stream key copied to clipboard'))
      : toast.error(t('Could not copy the stream key. Try selecting it manually.'))
  return (
    <>
      <p className="flex items-center gap-3 text-xs text-muted-foreground before:h-px before:flex-1 before:bg-border after:h-px after:flex-1 after:bg-border">
        {t('One-time manual RTMP')}
      </p>
      <div className="flex flex-col gap-2">
        <Label htmlFor={`${id}-url`}>{t('Stream URL / Server')}</Label>
        <Input
          {...STREAM_KEY_FIELD_ATTRIBUTES}
          id={`${id}-url`}
          className="font-mono"
          placeholder="rtmp://your-server.example.com/live"
          disabled={isDisabled}
          value={values.streamUrl}
          onChange={({ target }) => onChange({ ...values, streamUrl: target.value })}
        />
        {DEFAULT_INGEST_URLS[id] && (
          <p className="text-xs text-muted-foreground">{t('Default server for {name}', { name })}</p>
        )}
      </div>
      <div className="flex flex-col gap-2">
        <div className="flex h-5 items-center justify-between">
          <Label htmlFor={`${id}-key`}>{t('Stream Key')}</Label>
          {values.streamKey && <RevealKeyButton isRevealed={isRevealed} onChange={setIsRevealed} />}
        </div>
        <div className="flex gap-2 *:first:flex-1">
          <StreamKeyInput
            id={`${id}-key`}
            placeholder={t('Enter your stream key')}
            revealed={isRevealed}
            disabled={isDisabled}
            value={values.streamKey}
            onChange={({ target }) => onChange({ ...values, streamKey: target.value })}
          />
          {values.streamKey && (
            <CopyButton size="icon" value={values.streamKey} disabled={isDisabled} onOutcome={tellCopy} />
          )}
        </div>
        {dashboard && (
          <a
            href={dashboard}
            target="_blank"
            rel="noopener noreferrer"
            className="focus-ring flex w-fit items-center gap-1.5 rounded text-xs text-muted-foreground hover:text-foreground"
          >
            {keyHint}
            <ExternalLink aria-hidden className="size-3 shrink-0" />
          </a>
        )}
      </div>
    </>
  )
}
