/** A device as the browser lists it, or as `toDeviceEntries` prepared it for a list on screen. */
export interface DeviceEntry {
  /** An entry without a kind counts as a microphone. */
  readonly kind?: MediaDeviceKind
  readonly label: string
  readonly deviceId: string
  /** The browser's own id, when `deviceId` is a placeholder. */
  readonly sourceDeviceId?: string
  readonly groupId?: string
  readonly isDefaultDevice?: boolean
}

export type DeviceList = readonly DeviceEntry[]

export interface DeviceLists {
  readonly cameras: DeviceList
  readonly microphones: DeviceList
  readonly speakers: DeviceList
  /** Until the browser has answered once, an empty list says nothing. */
  readonly isListed: boolean
}

export const NO_DEVICES: DeviceLists = { cameras: [], microphones: [], speakers: [], isListed: false }

/** One of the two aliases that browsers list beside the real devices. */
export const isPseudoDeviceId = (id: string | null | undefined): boolean =>
  id === 'default' || id === 'communications'

/** An id of our own, for a device that the browser lists without one until it is allowed. */
export const isPlaceholderId = (id: string): boolean => id.startsWith('default-')

/** An id that names one real device. */
export const isConcreteId = (id: string | null | undefined): id is string =>
  !!id && !isPseudoDeviceId(id) && !isPlaceholderId(id)

export const micSourceDeviceId = (entry: DeviceEntry | null | undefined): string =>
  entry?.sourceDeviceId || entry?.deviceId || ''

export const isConcreteDevice = (entry: DeviceEntry): boolean => isConcreteId(micSourceDeviceId(entry))

export const matchesDevice = (entry: DeviceEntry, id: string | null | undefined): boolean =>
  !!id && (entry.deviceId === id || entry.sourceDeviceId === id)

export const findDevice = (devices: DeviceList, id: string | null | undefined): DeviceEntry | undefined =>
  devices.find((entry) => matchesDevice(entry, id))

/** Whether a collection of ids holds the device under either of its ids. */
export const isAmong = (entry: DeviceEntry, ids: Iterable<string> | null | undefined): boolean =>
  Array.from(ids ?? []).some((id) => matchesDevice(entry, id))

export const audioInputsOf = (devices: DeviceList): DeviceList =>
  devices.filter(({ kind = 'audioinput' }) => kind === 'audioinput')

/** Sorts one listing of the browser by kind. */
export const sortDevices = (devices: DeviceList): DeviceLists => ({
  cameras: devices.filter(({ kind }) => kind === 'videoinput'),
  microphones: audioInputsOf(devices),
  speakers: devices.filter(({ kind }) => kind === 'audiooutput'),
  isListed: true,
})

/** The same lists for a screen: each entry has an id, also before the browser tells any. */
export function toDeviceEntries(devices: DeviceList): DeviceLists {
  const { cameras, microphones, speakers } = sortDevices(devices)
  const withIds = (list: DeviceList, noun: string) =>
    list.map(({ kind = 'audioinput', label, deviceId, groupId = '' }, index) => ({
      kind,
      label,
      deviceId: deviceId || `default-${noun}-${index}`,
      sourceDeviceId: deviceId,
      groupId,
      isDefaultDevice: !deviceId || deviceId === 'default',
    }))
  return {
    cameras: withIds(cameras, 'camera'),
    microphones: withIds(microphones, 'microphone'),
    speakers: withIds(speakers, 'speaker'),
    isListed: true,
  }
}

/** "Default - " and its like, in whatever language the browser speaks. */
const PSEUDO_PREFIX = /^[^-–(]{1,24} [-–] /

/** The real device behind an alias, among devices of one kind: by its label, else by its group. */
export function resolvePseudoDevice(id: string | null | undefined, devices: DeviceList): DeviceEntry | null {
  const alias = isPseudoDeviceId(id) ? findDevice(devices, id) : undefined
  if (!alias) return null
  const real = devices.filter((entry) => entry.kind === alias.kind && isConcreteDevice(entry))
  const name = alias.label.replace(PSEUDO_PREFIX, '')
  const named = name && name !== alias.label ? real.filter(({ label }) => label === name) : []
  if (named.length === 1) return named[0] ?? null
  return real.find(({ groupId }) => groupId && groupId === alias.groupId) ?? null
}

/** The microphone that the system's default stands for. */
export const systemDefaultMicrophone = (devices: DeviceList): DeviceEntry | null =>
  resolvePseudoDevice('default', audioInputsOf(devices))
