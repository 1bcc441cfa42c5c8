/*
 * Draws the output controls for one destination: three switches, a resolution choice and a bitrate
 * slider. The component is controlled and holds no state of its own. A change goes up through
 * onChange as a whole new config, made by copying the current one and replacing one field, and
 * shows once the parent passes that config back.
 */
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { Slider } from '@/components/ui/Slider'
import { Switch } from '@/components/ui/Switch'
import { useTranslation } from '@/lib/language/translate'
import type { StreamOutputConfig } from '../streamDestination'

const RESOLUTIONS = {
  '720p': '720p (1280x720)',
  '1080p': '1080p (1920x1080)',
  '1440p': '1440p (2560x1440)',
  '4k': '4K (3840x2160)',
}

interface StreamOutputSettingsProps {
  config: StreamOutputConfig
  onChange: (config: StreamOutputConfig) => void
}

/** The output settings of one destination. They are kept for the session; no request carries them. */
export function StreamOutputSettings({ config, onChange }: StreamOutputSettingsProps) {
  const t = useTranslation()
  // These defaults are for display. The slider can stand at 4500 while config.bitrate is still
  // undefined, because nothing is written until the host moves it.
  const { resolution = '1080p', bitrate = 4500 } = config
  const bitrateLabel = t('Bitrate: {value} kbps', { value: bitrate })
  // A setting that was never touched counts as off. Switching customResolution off hides the
  // choice below but leaves the picked resolution in the config.
  const toggle = (name: 'customResolution' | 'independentAudio' | 'differentScene', label: string) => (
    <label className="flex items-center justify-between gap-3">
      {label}
      <Switch
        checked={config[name] ?? false}
        onCheckedChange={(isOn) => onChange({ ...config, [name]: isOn })}
      />
    </label>
  )
  return (
    <div className="flex flex-col gap-3 border-t pt-3 text-sm motion-safe:animate-rise">
      {toggle('customResolution', t('Custom Resolution'))}
      {config.customResolution && (
        <ChoiceSelect
          aria-label={t('Resolution')}
          value={resolution}
          choices={Object.entries(RESOLUTIONS)}
          onChange={(picked) => onChange({ ...config, resolution: picked })}
        />
      )}
      <p className="tabular-nums">{bitrateLabel}</p>
      <Slider
        aria-label={bitrateLabel}
        min={1000}
        max={10_000}
        step={500}
        value={[bitrate]}
        onValueChange={([picked]) => onChange({ ...config, bitrate: picked })}
      />
      {toggle('independentAudio', t('Independent Audio'))}
      {toggle('differentScene', t('Use Different Scene'))}
      <p className="text-xs text-muted-foreground">
        {t('Noted for this session. The server still decides what is sent.')}
      </p>
    </div>
  )
}
