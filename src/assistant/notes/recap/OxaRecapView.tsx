/*
 * Shows one visit of the assistant as a full page: header, lists, saved workspace and the requests
 * she handled. `OxaRecapView` loads the session and first rules out the loading, failed and
 * unavailable states, each drawn by `RecapStatePanel`. What remains is a session that the header,
 * the actions and the body can rely on, though its `recap` may still be missing. Each of those
 * parts therefore handles a visit without a recap by itself.
 */
import {
  ArrowLeft,
  CircleCheck,
  CircleHelp,
  Copy,
  History,
  LayoutGrid,
  ListChecks,
  MessageCircle,
  Sparkles,
} from 'lucide-react'
import { type ReactNode, Suspense } from 'react'
import type { OxaSessionRecap } from '@protocol/oxa/records'
import { completeOxaWorkspace, isOxaWorkspaceEmpty } from '@protocol/oxa/workspace'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { cn } from '@/lib/look/classNames'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { toast } from '@/lib/toasts/toast'
import { openAskOxa } from '../../chat/openAskOxa'
import { useOxaStatus } from '../../chat/useOxaStatus'
import { OxaOrb } from '../../face/OxaOrb'
import { OxaCommandList } from './OxaCommandList'
import { RECAP_SURFACE, RecapChips } from './RecapChips'
import { isNotFound, useOxaSession } from './recapQueries'
import { RecapActionItemList, RecapBulletList, RecapSection } from './recapSections'
import { formatRecapDate, meetingMinutes, oxaRecapText } from './recapTexts'

/**
 * Loads the workspace code only when the panel is first drawn. The module has a named export, so
 * it is wrapped as `default`, the shape that lazy loading expects.
 */
const OxaWorkspacePanel = lazyPage(async () => ({
  default: (await import('../../workspace/OxaWorkspacePanel')).OxaWorkspacePanel,
}))

/**
 * An empty title falls back to the room name as well as a missing one, because of `||`. The header
 * compares against this same result to avoid naming the room twice.
 */
const titleOf = ({ recap, roomName }: OxaSessionRecap) => recap?.title || roomName

/**
 * Shared frame for the states in which there is no recap page to show. The children are the
 * buttons, so each state decides for itself whether there is a retry, a way back or neither.
 */
const RecapStatePanel = ({
  mood,
  title,
  body,
  children,
}: {
  mood: string
  title: string
  body?: string
  children?: ReactNode
}) => (
  <div className="flex min-h-[70dvh] flex-col items-center justify-center gap-2 text-center">
    <OxaOrb size={64} mood={mood} className="mb-6" />
    <h1 className="text-xl font-semibold">{title}</h1>
    {body && <p className="max-w-sm text-sm text-muted-foreground">{body}</p>}
    <div className="mt-4 flex flex-wrap justify-center gap-2">{children}</div>
  </div>
)

function RecapActions({ session }: { session: OxaSessionRecap }) {
  const t = useTranslation()
  const { enabled } = useOxaStatus()
  // The copy helper reports failure by resolving to a falsy value, so the result has to be checked
  // before the success message appears.
  const copy = async () =>
    (await copyTextWithFallback(oxaRecapText(session, t)))
      ? toast(t('Recap copied'))
      : toast.error(t('Couldn’t copy the recap.'))
  // The two buttons depend on different things: copying needs a recap, while asking needs only
  // that the assistant is enabled, so a visit without a recap can still be asked about.
  return (
    <div className="flex flex-wrap gap-2">
      {session.recap && (
        <Button variant="outline" onClick={() => void copy()}>
          <Copy aria-hidden />
          <span className="max-sm:sr-only">{t('Copy recap')}</span>
        </Button>
      )}
      {enabled && (
        <Button onClick={() => openAskOxa({ about: { oxaSessionId: session.id, name: titleOf(session) } })}>
          <MessageCircle aria-hidden />
          {t('Ask Oxa about this meeting')}
        </Button>
      )}
    </div>
  )
}

function RecapHeader({ session }: { session: OxaSessionRecap }) {
  const t = useTranslation()
  const { recap, roomName, startedAt, endedAt, invitedByName: name, status, recapPending } = session
  const minutes = meetingMinutes(startedAt, endedAt)
  // Each entry is either text or something falsy, and the falsy ones are filtered out before
  // joining, so no stray separators remain. The room name is left out when it already serves as
  // the heading. A duration of 0 minutes is dropped as well.
  const facts = [
    roomName !== titleOf(session) && roomName,
    formatRecapDate(startedAt),
    minutes > 0 && t('{count} min', { count: minutes }),
    // "auto" means that the room invites the assistant by itself.
    name && name !== 'auto' && t('Invited by {name}', { name }),
  ]
  const afterMeeting = recapPending
    ? t('Oxa is writing her recap. It will show up here when it’s ready.')
    : t('There wasn’t enough in this meeting for a recap.')
  // An active visit is checked first, so it says that the assistant is still there even if its
  // recap is already marked as pending. Only after the visit does the pending flag choose between
  // waiting and too little material.
  const withoutRecap =
    status === 'active'
      ? t('Oxa is still in this meeting. Her recap shows up here when it ends.')
      : afterMeeting
  // With no recap the chips receive undefined rather than 0, so an unknown count stays distinct
  // from an empty list. The paragraph then shows the reason in a muted colour in place of the
  // summary.
  return (
    <header
      className={cn(
        'flex flex-col gap-5 rounded-2xl p-5 wrap-anywhere motion-safe:animate-rise sm:p-8',
        RECAP_SURFACE,
      )}
    >
      <div className="flex gap-5 max-sm:flex-col sm:items-center">
        <OxaOrb size={52} />
        <div className="min-w-0">
          <p className="text-sm font-medium text-primary">{t('Recap from Oxa')}</p>
          <h1 className="text-2xl font-semibold sm:text-3xl">{titleOf(session)}</h1>
          <p className="mt-1 text-sm text-muted-foreground">{facts.filter(Boolean).join(' · ')}</p>
        </div>
      </div>
      <p
        className={cn(
          'max-w-reading text-base/7 whitespace-pre-line empty:hidden',
          !recap && 'text-muted-foreground',
        )}
      >
        {recap ? recap.summary : withoutRecap}
      </p>
      <RecapChips
        decisions={recap?.decisions?.length}
        actionItems={recap?.actionItems?.length}
        done={recap?.actionItems?.filter(({ done }) => done).length}
        openQuestions={recap?.openQuestions?.length}
      />
    </header>
  )
}

function RecapBody({ session }: { session: OxaSessionRecap }) {
  const t = useTranslation()
  // The defaults make a missing recap, or a recap that lacks some lists, look like empty lists.
  // The workspace and the requests come from the session itself, so they can still appear without
  // a recap.
  const { actionItems = [], decisions = [], openQuestions = [], highlights = [] } = session.recap ?? {}
  const { commands = [] } = session
  // `presented` is set after the spread so that null overrides the stored value. The emptiness
  // check and the archived panel below both use this adjusted copy, and the session is left
  // unchanged.
  const workspace = { ...completeOxaWorkspace(session.workspace), presented: null }
  // Empty lists are filtered out here, so no section has a heading without content. `highlights`
  // passes no count on purpose of its entry shape: the spread below hands on whatever each entry
  // has. The delays rise from 0.1 to 0.2 and fit between the action items at 0.05 and the
  // workspace at 0.25, so the sections appear from top to bottom.
  const lists = [
    { icon: CircleCheck, title: t('Decisions'), items: decisions, count: decisions.length, delay: 0.1 },
    {
      icon: CircleHelp,
      title: t('Open questions'),
      items: openQuestions,
      count: openQuestions.length,
      delay: 0.15,
    },
    { icon: Sparkles, title: t('Highlights'), items: highlights, delay: 0.2 },
  ].filter(({ items }) => items.length > 0)
  // The three-column layout applies only when there are requests to fill the side column; there
  // the list stays in view and scrolls by itself on large screens.
  return (
    <div className={cn('grid grid-cols-1 items-start gap-4', commands.length > 0 && 'lg:grid-cols-3')}>
      <div className="flex flex-col gap-4 empty:hidden lg:col-span-2">
        {actionItems.length > 0 && (
          <RecapSection icon={ListChecks} title={t('Action items')} count={actionItems.length} delay={0.05}>
            <RecapActionItemList items={actionItems} />
          </RecapSection>
        )}
        {lists.map(({ items, ...section }) => (
          <RecapSection key={section.title} {...section}>
            <RecapBulletList items={items} />
          </RecapSection>
        ))}
        {!isOxaWorkspaceEmpty(workspace) && (
          <RecapSection icon={LayoutGrid} title={t('Oxa’s workspace')} delay={0.25}>
            <div className="h-[min(560px,75vh)]">
              <Suspense>
                <OxaWorkspacePanel archived assistant={{ workspace, meetingId: `recap:${session.id}` }} />
              </Suspense>
            </div>
          </RecapSection>
        )}
      </div>
      {commands.length > 0 && (
        <RecapSection
          icon={History}
          title={t('What Oxa did')}
          count={commands.length}
          delay={0.1}
          className="lg:sticky lg:top-4 lg:max-h-[calc(100dvh-2rem)] lg:overflow-y-auto"
        >
          <OxaCommandList commands={commands} />
        </RecapSection>
      )}
    </div>
  )
}

/** The full recap of one visit of the assistant. */
export function OxaRecapView({ oxaSessionId, onBack }: { oxaSessionId: string; onBack: () => void }) {
  const t = useTranslation()
  const { data: session, isPending, error, refetch } = useOxaSession(oxaSessionId)
  // Built once for each of the places that show it. Beside a loaded recap it is a quiet link, and
  // in a state panel, where it is one of the main choices, it gets an outline.
  const back = (
    <Button
      variant={session ? 'ghost' : 'outline'}
      className={session ? '-ml-3 text-muted-foreground' : undefined}
      onClick={onBack}
    >
      <ArrowLeft aria-hidden />
      {t('Meeting Notes')}
    </Button>
  )
  // The order of these checks matters. Until the first answer there is neither a session nor an
  // error, so without this line the page would claim that the recap isn't available while it is
  // still loading.
  if (isPending) return <RecapStatePanel mood="thinking" title={t('Opening Oxa’s recap…')} />
  // Offers a retry only if there is nothing to show: when a session was loaded before and a later
  // refresh fails, the page keeps showing it. A not-found answer is left to the next check, since
  // asking again would not help.
  if (!session && error && !isNotFound(error))
    return (
      <RecapStatePanel mood="error" title={t('Couldn’t load this recap.')}>
        <Button onClick={() => void refetch()}>{t('Try again')}</Button>
        {back}
      </RecapStatePanel>
    )
  // Not found wins even over a session loaded earlier, so a recap that has since been removed
  // disappears from the page. Past this point `session` is certain to exist.
  if (!session || isNotFound(error))
    return (
      <RecapStatePanel
        mood="paused"
        title={t('This recap isn’t available')}
        body={t('It may have been removed, or it’s from a meeting you weren’t in.')}
      >
        {back}
      </RecapStatePanel>
    )
  return (
    <div className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center justify-between gap-2">
        {back}
        <RecapActions session={session} />
      </div>
      <RecapHeader session={session} />
      <RecapBody session={session} />
    </div>
  )
}
