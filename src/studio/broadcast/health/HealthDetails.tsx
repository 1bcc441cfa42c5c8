/*
 * Lays out the stream's quality settings, its recent averages and an explanation of the figures.
 * Everything shown comes from one StreamHealth object: the parts subscribe to it, and the switch
 * and the list of profiles call its methods, whose changes come back through the same
 * subscription. HealthFigures knows nothing of that object and formats whatever figures it is
 * given.
 */
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { Switch } from '@/components/ui/Switch'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { renderBoldMarkup } from '@/lib/studio/markup'
import { PROFILE_LABELS } from './healthWords'
import { averageOf, type StreamHealth } from './StreamHealth'
import { STREAM_PROFILES, type StreamProfile } from './streamQuality'

/**
 * Object.keys gives plain strings, hence the cast. The list follows the order in which
 * STREAM_PROFILES is written.
 */
const PROFILES = Object.keys(STREAM_PROFILES) as StreamProfile[]

/** A row of named figures; one that is not known is a dash. */
export function HealthFigures({
  figures,
}: {
  /**
   * The name also serves as the React key, so it must be unique within a row. Null means unknown,
   * whereas 0 is a real reading and is shown.
   */
  figures: [name: string, value: number | null, unit: string][]
}) {
  // Percentages keep their decimals because small losses matter: 0.42 shows as 0.42%, while a
  // latency of 42.6 shows as 43ms.
  return (
    <dl className="flex justify-between gap-3">
      {figures.map(([name, value, unit]) => (
        <div key={name}>
          <dt className="text-xs text-muted-foreground">{name}</dt>
          <dd className="text-sm font-medium tabular-nums">
            {value === null ? '--' : `${unit === '%' ? value : Math.round(value)}${unit}`}
          </dd>
        </div>
      ))}
    </dl>
  )
}

function ProfileChoice({ health }: { health: StreamHealth }) {
  const t = useTranslation()
  // Turning Auto off passes the current profile to setManualProfile, so the output stays as it is
  // and merely stops adapting. The list of profiles appears after that.
  const { currentProfile, isAdaptive } = useLive(health)
  const { resolution, fps, videoBitrate, audioBitrate } = STREAM_PROFILES[currentProfile]
  return (
    <section className="flex flex-col gap-2 border-t pt-3">
      <div className="flex items-center justify-between text-sm">
        <h3 className="font-medium">{t('Quality')}</h3>
        <label className="flex items-center gap-2">
          {t('Auto')}
          <Switch
            checked={isAdaptive}
            onCheckedChange={(isOn) =>
              isOn ? health.enableAdaptive() : health.setManualProfile(currentProfile)
            }
          />
        </label>
      </div>
      {!isAdaptive && (
        <ChoiceSelect
          aria-label={t('Quality')}
          value={currentProfile}
          choices={PROFILES.map((profile) => [
            profile,
            `${t(PROFILE_LABELS[profile])} (${STREAM_PROFILES[profile].resolution})`,
          ])}
          onChange={health.setManualProfile}
        />
      )}
      <p className="text-xs text-muted-foreground">
        <span className="uppercase">{t(PROFILE_LABELS[currentProfile])}</span> - {resolution} @ {fps}fps
        <br />
        {t('Video {video}k / Audio {audio}k', { video: videoBitrate, audio: audioBitrate })}
      </p>
    </section>
  )
}

function Explanation() {
  const t = useTranslation()
  // The bold marks are part of the translated text, so translations must keep them for
  // renderBoldMarkup. Each paragraph is its own key below and has to differ from the others.
  const paragraphs = [
    t(
      '<b>Latency</b> is the round-trip time to the streaming server. A higher number usually means the server is far away. It does <b>not</b> mean your connection is broken. Audio and video still flow.',
    ),
    t(
      '<b>Packet loss</b> is the more important signal. If loss is low, your meeting is healthy regardless of the latency reading.',
    ),
    t(
      'If you see frequent <b>Reconnecting…</b> banners, try moving closer to your router, switching to a wired or different network, or closing other bandwidth-heavy apps.',
    ),
  ]
  return (
    <section className="flex flex-col gap-2 border-t pt-3 text-xs text-muted-foreground [&_strong]:text-foreground">
      <h3 className="text-sm font-medium text-foreground">{t('What does this mean?')}</h3>
      {paragraphs.map((paragraph) => (
        <p key={paragraph}>{renderBoldMarkup(paragraph)}</p>
      ))}
    </section>
  )
}

/** The output profile, the averages, and what the figures mean. */
export function HealthDetails({ health }: { health: StreamHealth }) {
  const t = useTranslation()
  // The averages cover the latest ten samples, which is ten seconds at one reading a second.
  // Before the first reading they are null and appear as dashes.
  const state = useLive(health)
  return (
    <>
      <ProfileChoice health={health} />
      <section className="flex flex-col gap-2 border-t pt-3">
        <h3 className="text-sm font-medium">{t('10s Avg')}</h3>
        <HealthFigures
          figures={[
            [t('Bitrate'), averageOf(state, 'bitrate'), 'k'],
            [t('Latency'), averageOf(state, 'latency'), 'ms'],
            [t('Loss'), averageOf(state, 'packetLoss'), '%'],
          ]}
        />
      </section>
      <Explanation />
    </>
  )
}
