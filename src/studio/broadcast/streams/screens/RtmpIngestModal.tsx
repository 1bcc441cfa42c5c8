/*
 * Shows the ingest endpoints it is given, with their credentials to copy, and explains how an
 * encoder is connected. Asking for a new endpoint or a new key ends in the same error toast,
 * without any request to a server. The dialog keeps the typed name, while each endpoint card keeps
 * its own reveal state, so showing one key leaves the others hidden. The endpoints come from the
 * caller and are not changed here.
 */
import { useState } from 'react'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { StreamKeyInput } from '@/components/fields/StreamKeyInput'
import { RevealKeyButton } from '@/components/streaming/RevealKeyButton'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { text, translate, useTranslation } from '@/lib/language/translate'
import { RTMP_INGEST_UNAVAILABLE_MESSAGE } from '@/lib/streamPlatforms'
import { toast } from '@/lib/toasts/toast'
import type { DialogProps } from '../../../places/Place'

/** Where an outside encoder sends to. An ingest provider issues these. */
export interface RtmpIngestEndpoint {
  /**
   * Serves as the React key of the card, so it has to be unique within the list.
   */
  id: string
  name: string
  /**
   * A free string, compared with "active" exactly. Any other value, "live" included, is shown as
   * "Inactive".
   */
  status: string
  rtmpUrl: string
  streamKey: string
}

/**
 * Kept in the order in which they are to be followed, since they are rendered as a numbered list.
 * Each sentence is also its own React key, so no two may be the same.
 */
const STEPS = [
  text('Connect a backend ingest provider'),
  text('Request an ingest endpoint from the provider'),
  text('Copy the Server URL and Stream Key'),
  text('Configure your encoder (OBS, vMix, etc.) with these credentials'),
  text('Start streaming from your encoder - it will appear as a source in this session'),
]

/**
 * Shared by the dialog and the cards. It lives outside any component, where hooks cannot be
 * called, so it uses translate, which looks the text up at the moment of the click. The void drops
 * the toast's return value, so that callers get nothing back.
 */
const tellUnavailable = () => void toast.error(translate(RTMP_INGEST_UNAVAILABLE_MESSAGE))

/**
 * Used for the server address and for the key alike, which is why the wording names neither.
 */
const tellCopy = (isCopied: boolean) =>
  isCopied
    ? toast.success(translate('Copied to clipboard'))
    : toast.error(translate('Could not copy. Try selecting the text manually.'))

/**
 * Both fields are read-only, so their text can still be selected by hand when copying fails. Field
 * passes its props to the control through a render function, and they have to be spread onto the
 * input itself, not onto the row around it, for the label to belong to it.
 */
function EndpointCard({ name, status, rtmpUrl, streamKey }: RtmpIngestEndpoint) {
  const t = useTranslation()
  // The key is hidden until the button is pressed. The copy button takes the value from the props,
  // so it works while the key is still hidden.
  const [isRevealed, setIsRevealed] = useState(false)
  return (
    <div className="flex flex-col gap-3 rounded-xl border bg-card p-4">
      <div className="flex items-center gap-2">
        <h4 className="truncate font-medium">{name}</h4>
        <Badge variant={status === 'active' ? 'success' : 'outline'}>
          {status === 'active' ? t('Live') : t('Inactive')}
        </Badge>
        <Button variant="outline" size="sm" className="ml-auto" onClick={tellUnavailable}>
          {t('Request New Key')}
        </Button>
      </div>
      <Field label={t('Server URL')}>
        {(field) => (
          <div className="flex gap-2">
            <Input {...field} readOnly className="font-mono" value={rtmpUrl} />
            <CopyButton size="icon" value={rtmpUrl} onOutcome={tellCopy} />
          </div>
        )}
      </Field>
      <Field
        label={t('Stream Key')}
        help={t(
          'Use these credentials in your encoder (OBS, vMix, Wirecast, etc.) to stream directly into this session.',
        )}
      >
        {(field) => (
          <div className="flex items-center gap-2 *:first:flex-1">
            <StreamKeyInput {...field} readOnly revealed={isRevealed} value={streamKey} />
            <RevealKeyButton isRevealed={isRevealed} onChange={setIsRevealed} />
            <CopyButton size="icon" value={streamKey} onOutcome={tellCopy} />
          </div>
        )}
      </Field>
    </div>
  )
}

/**
 * Explains how to bring an outside encoder into the session. No page can create an endpoint yet,
 * and the dialog says so.
 */
export default function RtmpIngestModal({
  isOpen,
  onClose,
  existingIngests = [],
}: DialogProps & { existingIngests?: readonly RtmpIngestEndpoint[] }) {
  // Without existing endpoints the list defaults to empty and its whole section, heading included,
  // is left out.
  const t = useTranslation()
  const [name, setName] = useState('')
  // Runs from the button and from Enter in the input. The button is disabled while the trimmed
  // name is empty, so the request for a name is reached through Enter: "  " gives that toast,
  // "Desk" gives the unavailable one. Neither path clears the input or closes the dialog.
  const request = () =>
    name.trim() ? tellUnavailable() : void toast.error(t('Please enter a name for the ingest'))
  // Doubles as the input's aria-label, because the input has no visible label and a placeholder
  // disappears once something is typed.
  const placeholder = t('Encoder name (e.g., OBS, vMix)')
  return (
    <Dialog open={isOpen} onOpenChange={onClose}>
      <DialogContent className="max-w-xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{t('RTMP Ingest Configuration')}</DialogTitle>
        </DialogHeader>
        <section className="flex flex-col gap-3">
          <h3 className="text-sm font-semibold">{t('Request Ingest Endpoint')}</h3>
          <Alert severity="warning">
            {t(
              'RTMP ingest credentials must be issued by a backend ingest provider before encoders can connect.',
            )}
          </Alert>
          <div className="flex gap-2 max-sm:flex-col">
            <Input
              aria-label={placeholder}
              placeholder={placeholder}
              value={name}
              onChange={({ target }) => setName(target.value)}
              onKeyDown={({ key }) => key === 'Enter' && request()}
            />
            <Button disabled={!name.trim()} onClick={request}>
              {t('Request')}
            </Button>
          </div>
        </section>
        {existingIngests.length > 0 && (
          <section className="flex flex-col gap-3">
            <h3 className="text-sm font-semibold">{t('Active Ingest Endpoints')}</h3>
            {existingIngests.map((endpoint) => (
              <EndpointCard key={endpoint.id} {...endpoint} />
            ))}
          </section>
        )}
        <section className="rounded-xl bg-muted/50 p-4 text-sm">
          <h3 className="font-semibold">{t('How to Use Provider-Issued Ingest')}</h3>
          <ol className="mt-2 list-decimal space-y-1 pl-5 text-muted-foreground">
            {STEPS.map((step) => (
              <li key={step}>{t(step)}</li>
            ))}
          </ol>
        </section>
      </DialogContent>
    </Dialog>
  )
}
