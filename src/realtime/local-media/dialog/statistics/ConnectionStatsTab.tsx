/*
 * Shows live figures of the media connection as quality tiles and rows about sent media. An
 * interval samples the client into state, and each render passes the latest sample to the describe
 * functions, which return labels still to be translated here. Without a sample an alert gives the
 * reason, while tiles and rows still render with their fallback values.
 */
import { Activity, Film } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { text, useTranslation } from '@/lib/language/translate'
import type { ConnectionFacts } from '../dialogProps'
import { SettingsSection } from '../SettingsRow'
import { describeMedia, describeQuality, measure } from './connectionFigures'

const MEASURE_EVERY_MS = 1000

/**
 * Keyed by the mark that describeQuality returns. The null for unknown leaves that tile without a
 * badge.
 */
const MARKS = {
  good: { variant: 'success', word: text('Good') },
  warn: { variant: 'warning', word: text('Fair') },
  bad: { variant: 'destructive', word: text('Poor') },
  unknown: null,
} as const

export function ConnectionStatsTab({ connection }: { connection: ConnectionFacts }) {
  const t = useTranslation()
  const { client, networkQuality, state } = connection
  // The initializer measures during the first render, so a client that is already connected has
  // its figures at once instead of after the first tick.
  const [measured, setMeasured] = useState(() => measure(client))
  useEffect(() => {
    // Bound to the client of this effect run. The cleanup must stop it, or a replaced client would
    // go on writing its figures over those of the new one.
    const timer = setInterval(() => setMeasured(measure(client)), MEASURE_EVERY_MS)
    return () => clearInterval(timer)
  }, [client])

  return (
    <>
      {!measured && (
        <Alert severity="info">
          {state === 'CONNECTED'
            ? t('Collecting live stats from the session...')
            : t('Stats are only available while connected to a meeting.')}
        </Alert>
      )}
      <SettingsSection icon={Activity} title={t('Connection Quality')}>
        <dl className="grid grid-cols-2 gap-x-6 gap-y-5 py-4!">
          {describeQuality(measured, networkQuality?.[String(client?.uid)]).map(({ label, value, mark }) => (
            <div key={label}>
              <dt className="text-xs text-muted-foreground">{t(label)}</dt>
              <dd className="mt-1 flex flex-wrap items-center gap-x-2.5 text-xl font-semibold tracking-tight tabular-nums sm:text-2xl">
                {value}
                {MARKS[mark] && <Badge variant={MARKS[mark].variant}>{t(MARKS[mark].word)}</Badge>}
              </dd>
            </div>
          ))}
        </dl>
      </SettingsSection>
      <SettingsSection icon={Film} title={t('Media Stats')}>
        {describeMedia(measured).map(({ label, value }) => (
          <dl key={label} className="flex justify-between text-sm">
            <dt className="text-muted-foreground">{t(label)}</dt>
            <dd className="font-medium tabular-nums">{value}</dd>
          </dl>
        ))}
      </SettingsSection>
    </>
  )
}
