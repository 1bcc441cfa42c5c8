/*
 * Lays out the audio settings: route or devices, input level and volume, speaker test, processing
 * and the choppy-audio fix. Device lists and choices come live from the `DevicePicker`, and
 * changes go back through its select methods. Volume and processing live in the stored studio
 * settings, while `microphone` carries what the session knows about its own capture. `AudioTab`
 * works out from the platform and these facts which rows make sense, and the rows below it look
 * after themselves.
 */
import { AudioLines, Headphones, Mic, Volume2 } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { Slider } from '@/components/ui/Slider'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { isIosDevice, isMobileRuntime, isNativeApp } from '@/lib/platform/device'
import { isRawAudio, MAX_INPUT_VOLUME } from '@/realtime/settings/studioSettings'
import { studioSettings, updateStudioSettings } from '@/realtime/settings/studioSettingsStore'
import { AudioLevelMeter } from '../../devices/controls/AudioLevelMeter'
import { DeviceSelect } from '../../devices/controls/DeviceSelect'
import { useSpeakerTest } from '../../devices/controls/useSpeakerTest'
import { formatAudioSwitchFailure } from '../../devices/headsetNotices'
import { choosesAudioRoute } from '../../devices/microphoneChoice'
import { PickerRoutes } from '../../devices/picker/DeviceMenus'
import type { DevicePicker } from '../../devices/picker/DevicePicker'
import type { MicrophoneFacts } from '../dialogProps'
import { SettingSelect, SettingsRow, SettingsSection, SettingSwitch } from '../SettingsRow'
import { ChoppyAudioFixCard } from './ChoppyAudioFixCard'
import { MicrophoneMonitor } from './MicrophoneMonitor'

/**
 * Handed to `useSpeakerTest` as the volume of the tone.
 */
const TEST_VOLUME = 0.35

/**
 * The volume is stored as a percentage and moves in steps of 5. At 0 the help line warns that
 * nobody can hear the user.
 */
function InputVolumeRow() {
  const t = useTranslation()
  // Picks one field, so the row follows just the volume and not the whole settings object.
  const volume = useLive(studioSettings, ({ inputVolume }) => inputVolume)
  return (
    <SettingsRow label={t('Input volume')} help={volume === 0 ? t('Nobody can hear you at 0%.') : undefined}>
      <Slider
        aria-label={t('Input volume')}
        aria-valuetext={`${volume}%`}
        max={MAX_INPUT_VOLUME}
        step={5}
        value={[volume]}
        onValueChange={([inputVolume = volume]) => updateStudioSettings({ inputVolume })}
      />
      <span className="w-11 shrink-0 text-right text-sm text-muted-foreground tabular-nums">{volume}%</span>
    </SettingsRow>
  )
}

function SpeakerTestRow() {
  const t = useTranslation()
  // `level` goes straight to the meter, which shows the tone while it plays. `isPlaying` is only
  // announced through `aria-busy`; the button stays enabled.
  const { level, isPlaying, play } = useSpeakerTest(TEST_VOLUME)
  return (
    <SettingsRow label={t('Test speaker')} help={t('Plays a short tone.')}>
      <AudioLevelMeter level={level} label={t('Speaker level')} bars={20} className="flex-1" />
      <Button
        variant="outline"
        size="sm"
        className="w-20"
        aria-label={t('Test speaker')}
        aria-busy={isPlaying}
        onClick={play}
      >
        {t('Test')}
      </Button>
    </SettingsRow>
  )
}

/**
 * Raw audio holds noise suppression and automatic volume off, but leaves echo cancellation to the
 * user. The suppression strength is offered only while suppression is really at work.
 */
function ProcessingSection() {
  const t = useTranslation()
  const settings = useLive(studioSettings)
  // Chosen before it is known whether a reason is needed; `isRawAudio` decides that below. With
  // both Original sound and the Music profile on, Original sound is named, so turning it off then
  // brings up the Music reason.
  const rawReason = settings.originalSound
    ? t('Off while Original sound is on')
    : t('Off while the Music audio profile is on')
  const forcedOff = isRawAudio(settings) ? rawReason : ''
  return (
    <SettingsSection icon={AudioLines} title={t('Audio processing')}>
      <SettingSelect
        name="audioProfile"
        label={t('Audio profile')}
        names={{ voice: t('Voice'), balanced: t('Balanced'), music: t('Music') }}
      />
      <SettingSwitch
        name="noiseSuppression"
        label={t('Noise suppression')}
        help={t('Filters out fans, typing and traffic.')}
        forcedOff={forcedOff}
      />
      {settings.noiseSuppression && !forcedOff && (
        <SettingSelect
          name="noiseSuppressionLevel"
          label={t('Suppression strength')}
          names={{ soft: t('Soft'), aggressive: t('Aggressive') }}
        />
      )}
      <SettingSwitch
        name="autoAdjustMic"
        label={t('Adjust microphone volume automatically')}
        forcedOff={forcedOff}
      />
      <SettingSwitch
        name="echoCancellation"
        label={t('Echo cancellation')}
        help={t('Keep it on unless you wear headphones.')}
      />
      <SettingSwitch
        name="originalSound"
        label={t('Original sound')}
        help={t(
          'Leaves instruments and singing as they are. With headphones on, turn echo cancellation off, too.',
        )}
      />
      {isIosDevice() && (
        <SettingSwitch name="bluetoothHeadsetMic" label={t('Use my Bluetooth headset’s microphone')} />
      )}
    </SettingsSection>
  )
}

/**
 * Route choices replace both device lists, so a user sees either `PickerRoutes` or the two
 * `DeviceSelect` rows, never both. The speaker test and the processing section are shown in either
 * case.
 */
export function AudioTab({ microphone, picker }: { microphone: MicrophoneFacts; picker: DevicePicker }) {
  const t = useTranslation()
  // While `followsSystemDefault` is set, the list shows 'default' as chosen, but the level meter
  // still gets the actual `microphoneId`.
  const { microphones, speakers, isListed, microphoneId, speakerId, followsSystemDefault, switchFailure } =
    useLive(picker.state)
  const { nativeRoute, onNativeRouteChange, lockedReason, isLive } = microphone
  // A `nativeRoute` from the session is enough to show routes, even where `choosesAudioRoute` says
  // no. `listeningOnly` then needs all four of its conditions: with a `lockedReason` in a phone's
  // browser the meter is left out, as it could open the microphone, while a native route or the
  // native app keeps it. On a computer without routes, a `lockedReason` alone doesn't hide it.
  const hasRoutes = choosesAudioRoute() || !!nativeRoute
  // In a phone's browser, opening the microphone would move the meeting's sound to the earpiece.
  const listeningOnly = hasRoutes && !!lockedReason && !nativeRoute && !isNativeApp()
  return (
    <>
      {hasRoutes && (
        <SettingsSection icon={Headphones} title={t('Phone or headset')}>
          <PickerRoutes
            picker={picker}
            micLive={isLive}
            {...{ nativeRoute, onNativeRouteChange, listeningOnly }}
          />
        </SettingsSection>
      )}
      <SettingsSection icon={Mic} title={t('Microphone')}>
        {!hasRoutes && (
          <SettingsRow
            label={t('Device')}
            help={switchFailure ? formatAudioSwitchFailure(switchFailure, true) : undefined}
          >
            <DeviceSelect
              noun="Microphone"
              devices={microphones}
              isLooking={!isListed}
              value={followsSystemDefault ? 'default' : microphoneId}
              onChange={picker.selectMicrophone}
            />
          </SettingsRow>
        )}
        {!listeningOnly && <MicrophoneMonitor microphone={microphone} deviceId={microphoneId} />}
        {/* Phones send the microphone as captured, so a volume slider would change nothing. */}
        {!microphone.getNativeLevel && !isMobileRuntime() && <InputVolumeRow />}
      </SettingsSection>
      <SettingsSection icon={Volume2} title={t('Audio output')}>
        {!hasRoutes && (
          <SettingsRow label={t('Device')}>
            <DeviceSelect
              noun="Speaker"
              devices={speakers}
              value={speakerId}
              onChange={picker.selectSpeaker}
            />
          </SettingsRow>
        )}
        <SpeakerTestRow />
      </SettingsSection>
      <ProcessingSection />
      <ChoppyAudioFixCard microphone={microphone} />
    </>
  )
}
