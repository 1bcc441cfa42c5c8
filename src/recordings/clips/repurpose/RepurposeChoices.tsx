/*
 * Lets the user tick the lengths and platforms for which variants of a clip are drafted, and says
 * how many drafts that makes. It is fully controlled: ticks are read from the choice passed in,
 * and each press hands a complete new choice to the parent. The number of plans is the product of
 * both lists, since every length is combined with every platform.
 */
import { Clapperboard, Target, Zap } from 'lucide-react'
import { Card } from '@/components/ui/Card'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { formatMinuteClock } from '@/lib/time/formats'
import { TickCard, toggled } from '../clipControls'
import { PlatformName, UncroppedNote } from '../clipMarks'
import { CLIP_PLATFORMS, type RepurposedClip, SHORT_FORM_PLATFORMS } from '../clipRecord'
import { REPURPOSE_DURATIONS, type RepurposeChoice, repurposeRatioOf } from './repurposeDrafts'

/**
 * Keyed by the seconds in REPURPOSE_DURATIONS. A length added there needs an entry here too, as
 * the cards below take their name and sign from it without a fallback.
 */
const DURATION_LOOKS = {
  15: { name: text('Quick hook'), Sign: Zap, ink: 'text-warning' },
  30: { name: text('Key insight'), Sign: Target, ink: 'text-success' },
  60: { name: text('Full story'), Sign: Clapperboard, ink: 'text-highlight' },
}

/**
 * The parent owns the choice and must pass the new one back in, or a tick would not show.
 */
interface RepurposeChoicesProps {
  clip: RepurposedClip
  choice: RepurposeChoice
  onChange: (choice: RepurposeChoice) => void
}

/**
 * Gives the words after the bold number. Each combination of singular and plural is a whole phrase
 * of its own, so translators don't have to join fragments. Two durations and three platforms read
 * "optimized clip plans (2 durations × 3 platforms)" after a bold 6.
 */
function describePlans(t: Translate, durations: number, platforms: number): string {
  const values = { durations, platforms }
  // Both singular must be tested first, or the next case would catch it and speak of "1
  // platforms".
  if (durations === 1 && platforms === 1) return t('optimized clip plan (1 duration × 1 platform)')
  if (durations === 1) return t('optimized clip plans (1 duration × {platforms} platforms)', values)
  if (platforms === 1) return t('optimized clip plans ({durations} durations × 1 platform)', values)
  // Also covers zero: with no platform ticked the count is 0 and both words are plural.
  return t('optimized clip plans ({durations} durations × {platforms} platforms)', values)
}

/** The lengths and platforms to draft for. */
export function RepurposeChoices({ clip, choice, onChange }: RepurposeChoicesProps) {
  const t = useTranslation()
  // A change replaces the whole choice, so each handler passes the untouched list along with the
  // toggled one.
  const { durations, platforms } = choice
  return (
    <>
      <Card className="p-3.5">
        <p className="font-medium wrap-anywhere">{clip.title}</p>
        <p className="mt-0.5 text-sm text-muted-foreground">
          {t('Duration: {value} · Platform: {platform}', {
            value: formatMinuteClock(clip.duration_seconds),
            platform: t(CLIP_PLATFORMS[clip.platform].name),
          })}
        </p>
      </Card>
      <fieldset className="grid gap-2 sm:grid-cols-3">
        <legend className="mb-2 text-sm font-medium">{t('Select Durations')}</legend>
        {REPURPOSE_DURATIONS.map((seconds) => {
          // The capital letter in Sign is needed: JSX would take a lowercase name for an HTML
          // element.
          const { name, Sign, ink } = DURATION_LOOKS[seconds]
          return (
            <TickCard
              key={seconds}
              isTicked={durations.includes(seconds)}
              onClick={() => onChange({ platforms, durations: toggled(durations, seconds) })}
            >
              <span className="flex items-center gap-2 font-medium">
                <Sign aria-hidden className={`size-4 shrink-0 ${ink}`} />
                {t(name)}
              </span>
              <span className="text-xs text-muted-foreground">
                {t('{count} seconds', { count: seconds })}
              </span>
            </TickCard>
          )
        })}
      </fieldset>
      <fieldset className="grid grid-cols-2 gap-2 sm:grid-cols-4">
        <legend className="mb-2 text-sm font-medium">{t('Select Platforms')}</legend>
        {SHORT_FORM_PLATFORMS.map((id) => (
          <TickCard
            key={id}
            className="font-medium"
            isTicked={platforms.includes(id)}
            onClick={() => onChange({ durations, platforms: toggled(platforms, id) })}
          >
            <PlatformName platform={id} />
            <span className="text-xs font-normal text-muted-foreground">{repurposeRatioOf(id)}</span>
          </TickCard>
        ))}
      </fieldset>
      <UncroppedNote />
      <p className="text-sm text-muted-foreground">
        {t('⚡ Will draft')} <b className="text-foreground">{durations.length * platforms.length}</b>{' '}
        {describePlans(t, durations.length, platforms.length)}
      </p>
    </>
  )
}
