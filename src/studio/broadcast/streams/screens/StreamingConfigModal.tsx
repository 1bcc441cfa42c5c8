/*
 * Lets the host pick a platform and go live to it, through a saved destination or through a typed
 * URL and key. The request that opens the dialog decides the tab, and the tab decides which typed
 * values, saved destinations and live state are shown. Both ways of launching end in one start
 * function in useLaunch, which hands a StreamStartRequest to the studio's stream list and shows a
 * toast once that has succeeded. Managed platforms need no address, so they show neither the saved
 * destinations nor the fields and go straight to the start button.
 */
import { Radio } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { type RtmpDestination, useRtmpDestinations } from '@/components/streaming/savedDestinations'
import { StreamPlatformIcon, StreamPlatformTile } from '@/components/streaming/StreamPlatformIcon'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/components/ui/Dialog'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import {
  DEFAULT_INGEST_URLS,
  isStreamActive,
  STREAM_PLATFORMS,
  type StreamPlatform,
  streamPlatformOf,
} from '@/lib/streamPlatforms'
import { toast } from '@/lib/toasts/toast'
import type { DialogProps } from '../../../places/Place'
import { useStudio } from '../../../state/useStudio'
import { StatusMark } from '../../../top-bar/marks/StatusMark'
import { streamsOf } from '../LiveStreams'
import type { StreamStartRequest } from '../streamDestination'
import { type ManualRtmp, ManualRtmpFields } from './ManualRtmpFields'
import { SavedDestinations } from './SavedDestinations'

/** Each opening of the dialog passes a new object, which may name the tab to show. */
interface TabRequest {
  platform?: string
}

/**
 * Holds the chosen tab together with the request it was chosen under. Without a platform in the
 * request, the first opening shows 'youtube' and later ones keep the tab that was last selected.
 */
function useSelectedPlatform(request: TabRequest) {
  const [selected, setSelected] = useState({ id: request.platform ?? 'youtube', request })
  // Requests are compared by identity, so asking twice for the same platform still moves the host
  // back to that tab. Setting state during render makes React render again at once, before the old
  // tab is painted. The new state stores the new request, which ends the loop; a caller that built
  // a request on each render would never let it settle.
  if (selected.request !== request) setSelected({ id: request.platform ?? selected.id, request })
  return [streamPlatformOf(selected.id), (id: string) => setSelected({ id, request })] as const
}

/**
 * Gives the dialog its two ways to launch on the selected platform, and the id of what is being
 * launched. That id is the destination's for a saved one and the platform's for a typed one, so
 * the submit button reads "Starting..." for a typed launch but not while a saved destination
 * starts.
 */
function useLaunch(platform: StreamPlatform) {
  const t = useTranslation()
  const streams = streamsOf(useStudio())
  // A rejected start leaves this function before the success toast and is reported by useAction,
  // with the failure text given below.
  const start = async (request: StreamStartRequest) => {
    await streams.startStreamDestination(request)
    toast.success(t('Streaming to {destination}', { destination: request.name }))
  }
  const { run, busyWith } = useAction(start, { failed: t('Could not start the live stream') })
  const name = t(platform.name)
  return {
    launchingId: busyWith && (busyWith[0].destinationId ?? busyWith[0].platform),
    // A saved destination without a label goes by the translated name of its platform, both in the
    // list and in the toast.
    launchSaved: ({ id, label, rtmpUrl }: RtmpDestination) =>
      void run({
        platform: platform.id,
        destinationId: id,
        name: label || name,
        streamUrl: rtmpUrl,
        streamKey: '',
        savedDestination: true,
      }),
    launchTyped(values: ManualRtmp) {
      if (!platform.managed && !(values.streamUrl && values.streamKey))
        toast.error(t('Please enter both stream URL and stream key'))
      else if (!platform.managed && !/^rtmps?:\/\//i.test(values.streamUrl))
        toast.error(t('Stream URL must start with rtmp:// or rtmps://'))
      else void run({ platform: platform.id, name, ...values })
    },
  }
}

function PlatformHeader({ platform, isLive }: { platform: StreamPlatform; isLive: boolean }) {
  const t = useTranslation()
  return (
    <div className="flex items-center gap-3">
      <StreamPlatformTile platform={platform.id} />
      <div className="min-w-0 flex-1">
        <h3 className="font-semibold">{t(platform.name)}</h3>
        <p className="text-xs text-muted-foreground">
          {isLive ? t('Currently streaming') : t('Configure your stream settings')}
        </p>
      </div>
      {isLive && <StatusMark tone="live">{t('LIVE')}</StatusMark>}
    </div>
  )
}

/**
 * A tab shows just the first word of the translated platform name, to fit the row: "Custom RTMP"
 * would read "Custom". The full name stands in the header under the tabs.
 */
function PlatformTabs() {
  const t = useTranslation()
  return (
    <TabsList className="w-full">
      {STREAM_PLATFORMS.map(({ id, name }) => (
        <TabsTrigger key={id} value={id} className="flex-auto px-2">
          <StreamPlatformIcon platform={id} />
          {t(name).split(' ')[0]}
        </TabsTrigger>
      ))}
    </TabsList>
  )
}

/** The dialog in which a host goes live to a platform. What is typed stays in memory for as long as the page. */
export default function StreamingConfigModal({
  isOpen,
  onClose,
  request,
}: DialogProps & { request: TabRequest }) {
  const t = useTranslation()
  const studio = useStudio()
  const { streams, isBusy } = useLive(streamsOf(studio))
  const saved = useRtmpDestinations(isOpen)
  const [platform, selectPlatform] = useSelectedPlatform(request)
  // Keyed by platform id, so a host can switch tabs without losing what was typed, and a key typed
  // for one platform never turns up under another.
  const [typed, setTyped] = useState<Record<string, ManualRtmp>>({})
  const { launchingId, launchSaved, launchTyped } = useLaunch(platform)
  // The default address applies until something is typed for this platform. After that the typed
  // entry wins as a whole, so an address that the host has cleared stays empty and the default
  // doesn't come back.
  const values = typed[platform.id] ?? { streamUrl: DEFAULT_INGEST_URLS[platform.id] ?? '', streamKey: '' }
  // Looks at this platform alone. While it is live, the fields are disabled and the start button
  // is gone, but the other tabs can still start theirs.
  const isLive = streams.some((stream) => stream.platform === platform.id && isStreamActive(stream))
  // Checks presence only, to enable the button. The scheme of the address is checked on submit,
  // where a toast can explain what is wrong.
  const isComplete = platform.managed || (values.streamUrl !== '' && values.streamKey !== '')
  // Counts each entry in the list, failed ones too, so the button can say "Add Stream" with
  // nothing on air.
  const startLabel = streams.length > 0 ? t('Add Stream') : t('Start Streaming')
  // Without preventDefault the browser would submit the form itself and load the page anew, which
  // would lose the typed values and the studio session in the page.
  const submit = (event: FormEvent) => {
    event.preventDefault()
    launchTyped(values)
  }
  // Closes this dialog before asking for the next one, so that the close can't follow the opening
  // and undo it.
  const openIngest = () => {
    onClose()
    studio.panels.openDialog('rtmpIngest')
  }
  return (
    <Dialog open={isOpen} onOpenChange={onClose}>
      <DialogContent className="mt-[max(1rem,6dvh)] max-h-[calc(94dvh-1rem)] max-w-2xl">
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <Radio aria-hidden className="size-5 shrink-0 text-primary" />
            {t('Live Streaming Configuration')}
          </DialogTitle>
          <DialogDescription className="sr-only">
            {t('Configure and start live streaming destinations.')}
          </DialogDescription>
        </DialogHeader>
        <Tabs value={platform.id} onValueChange={selectPlatform}>
          <PlatformTabs />
          <TabsContent key={platform.id} value={platform.id} className="flex flex-col gap-4">
            <PlatformHeader platform={platform} isLive={isLive} />
            {platform.managed && (
              <p className="text-sm text-muted-foreground">
                {t('Uses the private Halvo webinar broadcast destination configured on the server.')}
              </p>
            )}
            {!platform.managed && saved.data?.notice && <Alert severity="info">{t(saved.data.notice)}</Alert>}
            {!platform.managed && (
              <SavedDestinations
                {...{ platform, saved, streams, launchingId }}
                onLaunch={isBusy ? undefined : launchSaved}
              />
            )}
            <form className="flex flex-col gap-4" onSubmit={submit}>
              {!platform.managed && (
                <ManualRtmpFields
                  {...{ platform, values }}
                  isDisabled={isLive || isBusy}
                  onChange={(changed) => setTyped({ ...typed, [platform.id]: changed })}
                />
              )}
              <DialogFooter>
                {isBuildFeatureEnabled('CUSTOM_RTMP_INGEST') && (
                  <Button type="button" variant="ghost" className="sm:mr-auto" onClick={openIngest}>
                    {t('RTMP Ingest')}
                  </Button>
                )}
                <Button type="button" variant="outline" onClick={onClose}>
                  {t('Close')}
                </Button>
                {!isLive && (
                  <Button type="submit" disabled={isBusy || !isComplete}>
                    {launchingId === platform.id ? t('Starting...') : startLabel}
                  </Button>
                )}
              </DialogFooter>
            </form>
          </TabsContent>
        </Tabs>
      </DialogContent>
    </Dialog>
  )
}
