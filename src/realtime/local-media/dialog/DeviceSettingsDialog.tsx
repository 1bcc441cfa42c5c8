/*
 * Shows the settings of a live session as a dialog with one tab per subject. Each render builds a
 * table of tab contents from the props, and a tab is offered only when its entry there is truthy,
 * so the trigger list and the panels come from the same filtered list. Whether the dialog is open
 * is up to the caller, while the chosen tab is left to the tabs component. The device picker is
 * shared by the camera and audio tabs, and its listing failure is reported above both.
 */
import { Activity, Keyboard, Mic, Settings2, Users, Video } from 'lucide-react'
import { useEffect, type ReactNode } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Dialog, DialogContent, DialogTitle } from '@/components/ui/Dialog'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useIsCoarsePointer, useMediaQuery } from '@/lib/look/mediaQueries'
import { AudioTab } from './audio/AudioTab'
import { CameraTab } from './camera/CameraTab'
import type { DeviceSettingsDialogProps, SettingsTab } from './dialogProps'
import { GeneralTab } from './GeneralTab'
import { HotkeysTab } from './HotkeysTab'
import { SessionTab } from './SessionTab'
import { ConnectionStatsTab } from './statistics/ConnectionStatsTab'

/**
 * The order here is the order on screen. The ids must match the keys of the contents table, and
 * labels are translated at render because this list is built only once, when the module loads.
 */
const STUDIO_SETTINGS_TABS = [
  { id: 'general', label: text('General'), Icon: Settings2 },
  { id: 'session', label: text('Session'), Icon: Users },
  { id: 'camera', label: text('Camera'), Icon: Video },
  { id: 'audio', label: text('Audio'), Icon: Mic },
  { id: 'shortcuts', label: text('Hotkeys'), Icon: Keyboard },
  { id: 'stats', label: text('Statistics'), Icon: Activity },
] as const

/** The settings of a live session. Only the open tab is mounted, so previews, meters and timers end with it. */
export function DeviceSettingsDialog(props: DeviceSettingsDialogProps) {
  const {
    isOpen,
    onClose,
    initialTab = 'general',
    picker,
    camera,
    microphone,
    view,
    connection,
    host,
  } = props
  const t = useTranslation()
  // Selects just the flag from the picker's live state, which the warning in the camera and audio
  // tabs depends on.
  const hasListingFailed = useLive(picker.state, (devices) => devices.hasListingFailed)
  const isTouched = useIsCoarsePointer()
  // Has to agree with the md: classes below, which turn the list into a side column; otherwise the
  // orientation given to the tabs would contradict the layout.
  const hasSideTabs = useMediaQuery('(min-width: 48rem)')
  // Lists the devices again at each opening, since they may have changed while the dialog was
  // closed. Closing runs the effect too, but does nothing.
  useEffect(() => {
    if (isOpen) void picker.refreshDevices()
  }, [isOpen, picker])

  // These are only elements; a tab's component runs once its panel renders it. The Record type
  // makes the compiler demand an entry for each SettingsTab.
  const contents: Record<SettingsTab, ReactNode> = {
    general: <GeneralTab view={view} />,
    session: host && <SessionTab host={host} />,
    camera: <CameraTab camera={camera} picker={picker} />,
    audio: <AudioTab microphone={microphone} picker={picker} />,
    shortcuts: !isTouched && <HotkeysTab />,
    stats: <ConnectionStatsTab connection={connection} />,
  }
  // Without a host and on a touch device, session and shortcuts are falsy, which leaves general,
  // camera, audio and stats.
  const tabs = STUDIO_SETTINGS_TABS.filter(({ id }) => contents[id])
  return (
    <Dialog open={isOpen} onOpenChange={(open) => open || onClose()}>
      <DialogContent
        aria-describedby={undefined}
        className="flex h-176 max-w-4xl flex-col gap-0 overflow-visible p-0"
      >
        <DialogTitle className="border-b px-5 py-4 text-lg">{t('Settings')}</DialogTitle>
        <Tabs
          defaultValue={initialTab}
          orientation={hasSideTabs ? 'vertical' : 'horizontal'}
          className="flex min-h-0 flex-1 max-md:flex-col"
        >
          <TabsList
            aria-label={t('Settings')}
            className="shrink-0 rounded-none bg-transparent p-2 max-md:border-b md:w-48 md:flex-col md:items-stretch md:border-r md:p-3"
          >
            {tabs.map(({ id, label, Icon }) => (
              <TabsTrigger
                key={id}
                value={id}
                className="h-9 justify-start gap-2.5 rounded-lg data-[state=active]:bg-accent data-[state=active]:shadow-none"
              >
                <Icon aria-hidden className="max-md:hidden" />
                {t(label)}
              </TabsTrigger>
            ))}
          </TabsList>
          {tabs.map(({ id }) => (
            <TabsContent
              key={id}
              value={id}
              className="mt-0 min-w-0 flex-1 overflow-y-auto overscroll-contain p-4 md:p-6"
            >
              <div className="flex flex-col gap-6">
                {hasListingFailed && (id === 'camera' || id === 'audio') && (
                  <Alert>{t('Unable to access camera/microphone devices. Please check permissions.')}</Alert>
                )}
                {contents[id]}
              </div>
            </TabsContent>
          ))}
        </Tabs>
      </DialogContent>
    </Dialog>
  )
}
