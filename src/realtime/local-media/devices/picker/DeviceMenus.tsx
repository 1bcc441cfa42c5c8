/*
 * Draws the lists from which a person picks a microphone, a speaker or a camera. The menus read
 * the picker's live state, turn devices into plain rows and hand the chosen id back to the picker.
 * They keep no selection of their own, so a mark moves only when the picker's state does. On
 * devices that choose a route, the microphone menu gives way to the route panel, which works on
 * the same picker.
 */
import { Bluetooth, Check, Headphones, Mic, Video, Volume2, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { AudioRoutePicker, type AudioRoutePickerProps } from '../controls/AudioRoutePicker'
import { findDevice, isConcreteDevice, type DeviceEntry } from '../deviceEntries'
import { deviceDisplayName, isBluetoothDevice, isHeadsetDevice } from '../deviceLabels'
import { formatAudioSwitchFailure } from '../headsetNotices'
import { canChooseSpeaker, SYSTEM_DEFAULT_OUTPUT } from '../memory/speaker'
import { choosesAudioRoute, offersMicrophonesOnly } from '../microphoneChoice'
import type { DevicePicker } from './DevicePicker'

interface MenuProps {
  picker: DevicePicker
  /** To close the menu. */
  onChosen?: () => void
}

/**
 * What a group needs to draw one button. The id goes back to the picker as it is, so it may also
 * be a default in place of a device.
 */
interface Row {
  id: string
  name: string
  Icon: LucideIcon
  isBluetooth?: boolean
}

interface GroupProps {
  title: string
  rows: Row[]
  selectedId: string
  onSelect: (id: string) => void
  onChosen: (() => void) | undefined
  /** Stands in for the rows when there are none. */
  children?: ReactNode
}

/**
 * Draws one titled list and marks the row whose id equals selectedId. If none matches, as for a
 * chosen device that is unplugged, no row is marked.
 */
function DeviceGroup({ title, rows, selectedId, onSelect, onChosen, children }: GroupProps) {
  // The menu is closed without waiting for the switch; a failure shows up later in the picker's
  // state.
  const choose = (id: string) => {
    onSelect(id)
    onChosen?.()
  }
  return (
    <div role="group" aria-label={title} className="flex flex-col">
      <p className="px-2.5 py-1.5 text-xs font-medium text-muted-foreground">{title}</p>
      {rows.length === 0 && <p className="px-2.5 py-1.5 text-sm text-muted-foreground">{children}</p>}
      {rows.map(({ id, name, Icon, isBluetooth }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === selectedId}
          className="focus-ring flex min-h-9 items-center gap-2.5 rounded-md px-2.5 text-left text-sm hover:bg-accent aria-pressed:font-medium pointer-coarse:min-h-11"
          onClick={() => choose(id)}
        >
          {id === selectedId ? (
            <Check aria-hidden className="size-4 shrink-0 text-highlight" />
          ) : (
            <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
          )}
          <span className="min-w-0 flex-1 truncate">{name}</span>
          {isBluetooth && <Badge variant="outline">BT</Badge>}
        </button>
      ))}
    </div>
  )
}

/**
 * Bluetooth is tested first, so a Bluetooth headset gets the Bluetooth icon, not the headphones.
 */
function iconOf(entry: DeviceEntry, plain: LucideIcon) {
  if (isBluetoothDevice(entry)) return Bluetooth
  return isHeadsetDevice(entry) ? Headphones : plain
}

/** The route panel on the picker's devices. */
export function PickerRoutes({
  picker,
  ...panel
}: { picker: DevicePicker } & Partial<AudioRoutePickerProps>) {
  // The caller's panel props are spread last, so they replace the picker's own values, such as the
  // notice.
  const { microphones, microphoneId, switchFailure } = useLive(picker.state)
  return (
    <AudioRoutePicker
      devices={microphones}
      selectedId={microphoneId}
      connectedThisSession={picker.arrivals.connectedThisSession}
      notice={switchFailure ? formatAudioSwitchFailure(switchFailure, offersMicrophonesOnly()) : ''}
      onSelect={picker.selectMicrophone}
      onRefresh={picker.refreshDevices}
      {...panel}
    />
  )
}

/** The microphones and speakers, for the popover of the microphone's button. */
export function MicrophoneMenu({ picker, onChosen }: MenuProps) {
  const t = useTranslation()
  const { microphones, speakers, isListed, microphoneId, speakerId, followsSystemDefault, switchFailure } =
    useLive(picker.state)
  // This return has to come after both hooks, since React needs the same hooks in the same order
  // at each render.
  if (choosesAudioRoute()) return <PickerRoutes picker={picker} />
  // An empty defaultId adds no default row. A list of 'default' and 'usb' gives two rows: the
  // first comes from defaultId, the second from the filter for concrete devices.
  const rowsOf = (
    devices: readonly DeviceEntry[],
    noun: 'Microphone' | 'Speaker',
    Icon: LucideIcon,
    defaultId: string,
  ): Row[] => [
    ...(defaultId ? [{ id: defaultId, name: t('System Default'), Icon }] : []),
    ...devices.filter(isConcreteDevice).map((entry) => ({
      id: entry.deviceId,
      name: deviceDisplayName(entry, noun, t),
      Icon: iconOf(entry, Icon),
      isBluetooth: isBluetoothDevice(entry),
    })),
  ]
  // The speakers always have their default row, so that group needs no text for an empty list. The
  // microphones' text waits for isListed, so nothing is called missing before the first listing.
  return (
    <div className="flex flex-col gap-1.5">
      <DeviceGroup
        title={t('Microphone')}
        rows={rowsOf(microphones, 'Microphone', Mic, findDevice(microphones, 'default') ? 'default' : '')}
        selectedId={followsSystemDefault ? 'default' : microphoneId}
        onSelect={picker.selectMicrophone}
        onChosen={onChosen}
      >
        {isListed && t('No microphone found')}
      </DeviceGroup>
      {switchFailure && (
        <p role="status" className="px-2.5 text-xs text-warning">
          {formatAudioSwitchFailure(switchFailure, true)}
        </p>
      )}
      {canChooseSpeaker() && (
        <DeviceGroup
          title={t('Audio output')}
          rows={rowsOf(speakers, 'Speaker', Volume2, SYSTEM_DEFAULT_OUTPUT)}
          selectedId={speakerId}
          onSelect={picker.selectSpeaker}
          onChosen={onChosen}
        />
      )}
    </div>
  )
}

/** The cameras, for the popover of the camera's button. */
export function CameraMenu({ picker, onChosen }: MenuProps) {
  const t = useTranslation()
  const { cameras, isListed, cameraId } = useLive(picker.state)
  // There is no default row here, so without a concrete camera the group shows its text instead.
  const rows = cameras
    .filter(isConcreteDevice)
    .map((entry) => ({ id: entry.deviceId, name: deviceDisplayName(entry, 'Camera', t), Icon: Video }))
  return (
    <DeviceGroup
      title={t('Camera')}
      rows={rows}
      selectedId={cameraId}
      onSelect={picker.selectCamera}
      onChosen={onChosen}
    >
      {isListed && t('No camera found')}
    </DeviceGroup>
  )
}
