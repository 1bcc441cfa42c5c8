/*
 * Lets a person choose where meeting audio goes, from one of three sources. A native route, when
 * given, yields a phone and a headset choice and is changed through an asynchronous callback.
 * Otherwise the choices come from the device list, either as the same two or, where only
 * microphones can be offered, as one button for each microphone. All of them become the same kind
 * of choice, so one set of buttons serves them all. In listening-only mode a single line of text
 * replaces the buttons.
 */
import { Check, Headphones, Mic, RefreshCw, Smartphone } from 'lucide-react'
import { useId, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { text, useTranslation, type Translate } from '@/lib/language/translate'
import { isIosDevice, isNativeApp } from '@/lib/platform/device'
import { toast } from '@/lib/toasts/toast'
import type { NativeAudioRoute } from '@/realtime/engine/session/RealtimeSession'
import { AUDIO_ROUTE_LABELS, buildAudioRouteOptions } from '../audioRoutes'
import {
  audioInputsOf,
  findDevice,
  isConcreteDevice,
  isPlaceholderId,
  type DeviceList,
} from '../deviceEntries'
import { offersMicrophonesOnly } from '../microphoneChoice'

const IOS_GUIDANCE = text(
  'iOS controls your speaker or headset. This browser can’t show which one is in use. Check Control Center.',
)

export interface AudioRoutePickerProps {
  devices: DeviceList
  selectedId: string
  onSelect: (deviceId: string) => void
  connectedThisSession?: ReadonlySet<string>
  /**
   * When set, it takes precedence over the device list, and choices go to the native callback
   * instead of the selection callback.
   */
  nativeRoute?: NativeAudioRoute | null | undefined
  /** Returns true when the route was applied. */
  onNativeRouteChange?: ((kind: string) => Promise<boolean>) | undefined
  onRefresh?: () => void
  notice?: string
  /**
   * Matters only while the list of microphones is shown.
   */
  showOutputGuidance?: boolean
  /** Nothing can be chosen; one line says why. */
  listeningOnly?: boolean
  micLive?: boolean
  disabled?: boolean
}

interface Choice {
  key: string
  label: string
  /**
   * A device id in the browser, but the kind of route when a native route is given. Empty means
   * that it cannot be chosen.
   */
  deviceId: string
  detail?: string
}

const ICONS: Readonly<Record<string, typeof Mic>> = { phone: Smartphone, headset: Headphones }

function listMicrophones({ devices, selectedId }: AudioRoutePickerProps, t: Translate) {
  // The id serves as the key and as the value to select, so entries without a usable one are left
  // out. Numbering comes afterwards: an unlabelled entry that is second among the remaining ones
  // becomes microphone 2.
  const inputs = audioInputsOf(devices).filter(({ deviceId }) => deviceId && !isPlaceholderId(deviceId))
  const choices = inputs.map(({ deviceId, label }, index): Choice => ({
    key: deviceId,
    deviceId,
    label: label.trim() || t('Microphone {id}', { id: index + 1 }),
  }))
  const emptyHint = text(
    'Your browser hasn’t shared a microphone yet. Check microphone access in your browser’s site settings.',
  )
  return {
    choices,
    selectedKey: findDevice(inputs, selectedId)?.deviceId,
    hint: inputs.length > 0 ? '' : emptyHint,
  }
}

function readNativeRoute(route: NativeAudioRoute, t: Translate) {
  const isOnHeadset = ['bluetooth', 'wired', 'car'].includes(route.kind)
  // A connected headset may be reported beside the active route. If it is not, the active route
  // itself is the headset when its kind is one of the three above.
  const headset = route.headset ?? (isOnHeadset ? route : null)
  // The ids are kinds that the native callback takes. With the earpiece active and no headset, the
  // phone choice carries "earpiece" and the headset choice an empty id, which disables it.
  const options = [
    { deviceId: route.kind === 'earpiece' ? 'earpiece' : 'speaker' },
    { deviceId: headset?.kind ?? '', deviceName: headset?.label || t('Headset') },
  ] as const
  return { selectedKey: isOnHeadset ? 'headset' : 'phone', options }
}

/** Android lists only the phone's own microphones while earbuds are connected for media and not for calls. */
const mayHideEarbuds = (named: DeviceList) =>
  !isNativeApp() &&
  /android/i.test(navigator.userAgent) &&
  named.some(({ label }) => /^(speakerphone|headset earpiece)$/i.test(label.trim()))

function listRoutes(
  { devices, selectedId, connectedThisSession, nativeRoute }: AudioRoutePickerProps,
  t: Translate,
) {
  const { selectedKey, options } = nativeRoute
    ? readNativeRoute(nativeRoute, t)
    : buildAudioRouteOptions(devices, selectedId, { connectedThisSession })
  const [phone, headset] = options
  // Before labels are known, a missing headset proves nothing, so the text below says "not
  // available yet" rather than "no headset connected".
  const named = audioInputsOf(devices).filter((entry) => entry.label && isConcreteDevice(entry))
  // The advice about earbuds is for the browser's list alone, and just when it offers no headset.
  const needsHint = !nativeRoute && !headset.deviceId && mayHideEarbuds(named)
  const notKnown = t('Not available yet')
  const noHeadset = nativeRoute || named.length > 0 ? t('No headset connected') : notKnown
  const whyNoHeadset = needsHint ? t('Not connected for calls') : noHeadset
  const choices: Choice[] = [
    {
      key: 'phone',
      label: t(AUDIO_ROUTE_LABELS.phone),
      deviceId: phone.deviceId,
      detail: phone.deviceId ? t('Speaker and microphone on this phone') : notKnown,
    },
    {
      key: 'headset',
      label: t(AUDIO_ROUTE_LABELS.headset),
      deviceId: headset.deviceId,
      detail: headset.deviceId ? headset.deviceName : whyNoHeadset,
    },
  ]
  const hint = text(
    'Earbuds connected but not showing? In your phone’s Bluetooth settings, turn on calls for them and disconnect them from other devices.',
  )
  return { choices, selectedKey, hint: needsHint ? hint : '' }
}

function listeningLine(micLive: boolean | undefined): string {
  // Comes before the check of the microphone, so on iOS the line is the same whether or not it is
  // live.
  if (isIosDevice()) return IOS_GUIDANCE
  return micLive
    ? text('Your host has locked your audio settings, so your phone keeps its current speaker or headset.')
    : text(
        'You’re listening in, so your phone plays the meeting on its speaker, or on your earbuds when they’re connected.',
      )
}

function RouteButton({
  choice,
  isSelected,
  ...button
}: {
  choice: Choice
  isSelected: boolean
  disabled: boolean
  onClick: () => void
}) {
  // In a list of microphones the keys are device ids, which have no icon of their own and get the
  // microphone.
  const Icon = ICONS[choice.key] ?? Mic
  return (
    <button
      type="button"
      aria-pressed={isSelected}
      className="focus-ring flex min-h-14 items-center gap-3 rounded-xl border bg-field px-3.5 py-2 text-left transition-colors disabled:opacity-55 aria-pressed:border-ring aria-pressed:bg-primary/12"
      {...button}
    >
      <Icon aria-hidden className="size-5 shrink-0 text-muted-foreground" />
      <span className="min-w-0 flex-1">
        <span className="block truncate text-sm font-medium">{choice.label}</span>
        <span className="block truncate text-xs text-muted-foreground">{choice.detail}</span>
      </span>
      {isSelected && <Check aria-hidden className="size-4 shrink-0 text-highlight" />}
    </button>
  )
}

/** What a phone shows in place of device lists: the phone itself, or the headset. */
export function AudioRoutePicker(props: AudioRoutePickerProps) {
  const {
    nativeRoute,
    onNativeRouteChange,
    onRefresh,
    notice,
    showOutputGuidance = true,
    disabled = false,
  } = props
  const t = useTranslation()
  const guidanceId = useId()
  // The choice whose native change is under way. While it is set, all buttons are disabled, so a
  // second change cannot start before the first has ended.
  const [pendingKey, setPendingKey] = useState<string | null>(null)
  // This return must stay below the hooks, which React needs to run in the same order on each
  // render.
  if (props.listeningOnly)
    return (
      <p role="group" aria-label={t('Audio')} className="text-sm text-muted-foreground">
        {t(listeningLine(props.micLive))}
      </p>
    )

  // A native route rules out the plain list of microphones, even where the browser could offer
  // nothing else.
  const isMicrophoneList = !nativeRoute && offersMicrophonesOnly()
  const { choices, selectedKey, hint } = isMicrophoneList ? listMicrophones(props, t) : listRoutes(props, t)
  const choose = async ({ key, deviceId }: Choice) => {
    // In the browser the selection is just handed on; there is no result to wait for, hence no
    // pending state and no message on failure.
    if (!nativeRoute) return props.onSelect(deviceId)
    setPendingKey(key)
    // A rejected call becomes false and a missing callback gives undefined, so both end in the
    // failure message below.
    const isApplied = await onNativeRouteChange?.(deviceId).catch(() => false)
    // Cleared on success and failure alike, or the buttons would stay disabled.
    setPendingKey(null)
    if (isApplied) return
    // The message depends on the button pressed: a failed headset leaves the sound on the phone,
    // which the person should know.
    toast.error(
      key === 'headset'
        ? t("Your headset didn't connect, so meeting audio stays on this phone.")
        : t('Could not switch audio output. Please try again.'),
    )
  }
  return (
    <div
      role="group"
      aria-label={isMicrophoneList ? t('Microphone') : t('Audio')}
      aria-describedby={isMicrophoneList && showOutputGuidance ? guidanceId : undefined}
      className="flex flex-col gap-2"
    >
      {isMicrophoneList && showOutputGuidance && (
        <p id={guidanceId} className="text-xs text-muted-foreground">
          {t(IOS_GUIDANCE)}
        </p>
      )}
      {choices.map((choice) => (
        <RouteButton
          key={choice.key}
          choice={choice.key === pendingKey ? { ...choice, detail: t('Connecting...') } : choice}
          isSelected={choice.key === selectedKey}
          disabled={disabled || pendingKey !== null || !choice.deviceId}
          onClick={() => void choose(choice)}
        />
      ))}
      {hint && <p className="text-xs text-muted-foreground">{t(hint)}</p>}
      {notice && (
        <p role="status" className="text-xs text-warning">
          {notice}
        </p>
      )}
      {onRefresh && !nativeRoute && (
        <Button type="button" variant="ghost" size="sm" className="self-start" onClick={onRefresh}>
          <RefreshCw />
          {t('Refresh devices')}
        </Button>
      )}
    </div>
  )
}
