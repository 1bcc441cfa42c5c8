/*
 * Draws one clickable card for each session kind and reports the picked kind to the parent. A
 * constant table supplies the wording and, through the order of its keys, the order of the cards,
 * while label, tile and colors come from the shared kind and theme modules. No state is held here:
 * a click goes straight to the caller's `onCreate` with the kind bound to that card.
 */
import { ArrowRight, Check } from 'lucide-react'
import type { CSSProperties } from 'react'
import { themeOfSessionType } from '@/dashboard/sessions/sessionTypeThemes'
import { text, useTranslation } from '@/lib/language/translate'
import { SESSION_KINDS, type SessionKind, SessionKindTile } from '../sessionKinds'

/**
 * `satisfies` has the compiler demand an entry for each `SessionKind` and refuse other keys, which
 * is what the cast of `Object.keys` below relies on. It also keeps the exact shape, so `blurb`,
 * `features` and `action` stay typed. The features of one card must differ from each other,
 * because their text is the React key.
 */
const CARDS = {
  meeting: {
    blurb: text('Invite guests to a private room with calendar invites and reminders.'),
    features: [text('Guest invites & reminders'), text('Optional recording'), text('Instant or scheduled')],
    action: text('Schedule a meeting'),
  },
  webinar: {
    blurb: text(
      'Run a registration-gated event with the full campaign: landing page, automated emails, and follow-ups.',
    ),
    features: [
      text('Registration landing page'),
      text('Confirmation, reminder & replay emails'),
      text('Audience follow-up campaigns'),
    ],
    action: text('Set up a webinar'),
  },
  live_stream: {
    blurb: text('Broadcast to YouTube, Facebook, and more with a public watch page.'),
    features: [text('Multistream destinations'), text('Public watch page'), text('Live chat & reactions')],
    action: text('Plan a live stream'),
  },
} satisfies Record<SessionKind, object>

/**
 * The whole card is a single button, so its content is built from spans. `index` staggers the
 * entrance by 60 ms a card: 0, 60, then 120 ms.
 */
function TypeCard({ kind, index, onCreate }: { kind: SessionKind; index: number; onCreate: () => void }) {
  const t = useTranslation()
  const { blurb, features, action } = CARDS[kind]
  const { solid, soft } = themeOfSessionType(kind)
  // `--kind` is a CSS custom property that the hover border class reads. `CSSProperties` does not
  // know such names, hence the cast where these colors are spread into `style`.
  const colors = { '--kind': solid, backgroundImage: `linear-gradient(160deg, ${soft}, transparent 55%)` }
  return (
    <button
      type="button"
      aria-label={t(action)}
      onClick={onCreate}
      style={{ ...colors, animationDelay: `${index * 60}ms` } as CSSProperties}
      className="focus-ring group flex flex-col gap-3 rounded-2xl border bg-card p-4 text-left transition hover:border-(--kind) motion-safe:animate-rise motion-safe:hover:-translate-y-0.5 md:gap-4 md:p-6"
    >
      <span className="flex items-center gap-3 md:flex-col md:items-start md:gap-4">
        <SessionKindTile type={kind} className="md:size-12" />
        <span className="text-xl font-semibold tracking-tight">{t(SESSION_KINDS[kind].label)}</span>
      </span>
      <span className="text-sm text-pretty text-muted-foreground md:min-h-15">{t(blurb)}</span>
      <span className="flex flex-1 flex-col gap-2 text-sm">
        {features.map((feature) => (
          <span key={feature} className="flex gap-2">
            <Check aria-hidden className="mt-0.5 size-4 shrink-0 text-success" />
            {t(feature)}
          </span>
        ))}
      </span>
      <span className="flex w-full items-center justify-between border-t pt-3 text-sm font-semibold md:pt-4">
        {t(action)}
        <ArrowRight aria-hidden className="size-4 transition-transform group-hover:translate-x-1" />
      </span>
    </button>
  )
}

/** The three things that a host can schedule. */
export const SessionTypeChooser = ({ onCreate }: { onCreate: (kind: SessionKind) => void }) => (
  <div className="grid gap-4 md:grid-cols-3">
    {(Object.keys(CARDS) as SessionKind[]).map((kind, index) => (
      <TypeCard key={kind} kind={kind} index={index} onCreate={() => onCreate(kind)} />
    ))}
  </div>
)
