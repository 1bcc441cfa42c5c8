/*
 * Shows what the links of a campaign brought, in two views of the same figures: a tree that
 * unfolds by parent, and a table ranked by a chosen figure. The tree starts at the links from
 * topLinksOf, and the flat list goes down unchanged so that each node can look up its own
 * children. The table ranks the list again on each render, and its CSV export writes those ranked
 * rows, so the file has the order and ranks on screen. Which nodes are open and which figure ranks
 * is local state.
 */
import { ChevronRight, Download } from 'lucide-react'
import { useState } from 'react'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { Chip } from '@/dashboard/schedule/fields/sections'
import { saveCsv } from '@/lib/csv/writeCsv'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { holderOf, topLinksOf } from '../share-links/shareLinks'
import { TrackBadge } from '../share-links/TrackBadge'
import {
  leaderboardCsv,
  type LinkFigures,
  RANKING_KEYS,
  type RankingKey,
  rankLinks,
  revenueText,
  shortRevenueText,
} from './attributionFigures'

type Links = { links: readonly LinkFigures[] }

const Nothing = ({ children }: { children: string }) => (
  <Card className="px-4 py-10 text-center text-sm text-muted-foreground">{children}</Card>
)

/**
 * Renders itself for each child with `isRoot` false, so the tree first shows the roots and one
 * level below them. Deeper nodes are mounted only while their parent is open.
 */
function AttributionTreeNode({ link, links, isRoot }: Links & { link: LinkFigures; isRoot: boolean }) {
  const t = useTranslation()
  // `isRoot` is just the starting value; after that the button decides. Closing a node unmounts
  // its children, so they start closed when it is opened again.
  const [isOpen, setIsOpen] = useState(isRoot)
  // Children point to the token of their parent, not to its id: under a link with the token "abc"
  // come those whose `parent_token` is "abc".
  const children = links.filter(({ parent_token }) => parent_token === link.token)
  // A leaf has nothing to open, so its button is disabled and has no `aria-expanded`. Its chevron
  // is invisible rather than left out, which keeps the badges in one line.
  const hasChildren = children.length > 0
  return (
    <li>
      <button
        type="button"
        disabled={!hasChildren}
        aria-expanded={hasChildren ? isOpen : undefined}
        onClick={() => setIsOpen(!isOpen)}
        className="focus-ring flex min-h-11 w-full flex-wrap items-center gap-2 rounded-lg p-2 text-left text-sm enabled:hover:bg-accent/60"
      >
        <ChevronRight
          aria-hidden
          className={cn(
            'size-4 text-muted-foreground transition-transform',
            isOpen && 'rotate-90',
            !hasChildren && 'invisible',
          )}
        />
        <Badge variant={isRoot ? 'default' : 'secondary'}>{link.holder_type === 'tier1' ? 'T1' : 'T2'}</Badge>
        <span className="font-medium wrap-anywhere">{holderOf(link)}</span>
        <TrackBadge track={link.track} />
        <span className="ml-auto flex text-right tabular-nums">
          <span className="text-muted-foreground">{t('{count} reg', { count: link.registrations })}</span>
          <span className="min-w-24 font-medium">
            {t('{amount} attr.', { amount: shortRevenueText(link.revenue) })}
          </span>
        </span>
      </button>
      {isOpen && hasChildren && (
        <ul className="ml-4 border-l border-input pl-3">
          {children.map((child) => (
            <AttributionTreeNode key={child.id} link={child} links={links} isRoot={false} />
          ))}
        </ul>
      )}
    </li>
  )
}

/** The first-tier links, each with those under it, and links whose first-tier link was removed. */
export function AttributionTree({ links }: Links) {
  const t = useTranslation()
  // A root can be of the second tier when its parent was removed. That is why the badge takes its
  // colour from `isRoot` but its text from `holder_type`: such a link looks like a root and still
  // reads T2.
  const roots = topLinksOf(links)
  if (roots.length === 0) return <Nothing>{t('No links assigned yet.')}</Nothing>
  return (
    <Card className="p-2">
      <ul aria-label={t('Attribution Tree')}>
        {roots.map((link) => (
          <AttributionTreeNode key={link.id} link={link} links={links} isRoot />
        ))}
      </ul>
    </Card>
  )
}

/**
 * The labels stay untranslated here, as a hook cannot run outside a component; `t` translates them
 * when the chips are drawn. Each of RANKING_KEYS needs an entry.
 */
const RANKING_LABELS = {
  revenue: text('Revenue'),
  conversions: text('Conversions'),
  registrations: text('Registrations'),
  clicks: text('Clicks'),
}

/** All links, ranked by one of their figures. */
export function Leaderboard({ links }: Links) {
  const t = useTranslation()
  const [rankedBy, setRankedBy] = useState<RankingKey>('revenue')
  // Ranks are never shared: two links with 5 clicks each keep their order and become, say, 1 and
  // 2. Revenue counts in the main currency only: if two links sold in USD and one in EUR, the one
  // with €900 counts as 0 and stands below one with $10.
  const ranked = rankLinks(links, rankedBy)
  if (ranked.length === 0) return <Nothing>{t('No data yet.')}</Nothing>
  const figure = (key: RankingKey, label: string) => ({
    key,
    label,
    className: cn('tabular-nums', key === rankedBy && 'font-semibold'),
    // Revenue is a record of amounts by currency, which cannot be shown as it is; the other
    // figures are plain numbers.
    render: (link: LinkFigures) => (key === 'revenue' ? revenueText(link.revenue) : link[key]),
  })
  // Typed by `ranked` rather than by LinkFigures, because `rank` is added by rankLinks and the
  // first column reads it.
  const columns: DataTableColumn<(typeof ranked)[number]>[] = [
    { key: 'rank', label: '#', className: 'text-muted-foreground tabular-nums', render: (link) => link.rank },
    { key: 'name', label: t('Name'), kind: 'primary', className: 'font-medium', render: holderOf },
    { key: 'track', label: t('Track'), render: (link) => <TrackBadge track={link.track} /> },
    { key: 'tier', label: t('Tier'), render: (link) => link.holder_type.toUpperCase() },
    figure('clicks', t('Clicks')),
    figure('registrations', t('Reg.')),
    figure('conversions', t('Conv.')),
    figure('revenue', t('Revenue')),
  ]
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <h3 className="mr-auto font-semibold">{t('Leaderboard')}</h3>
        <span className="text-xs text-muted-foreground">{t('Rank by:')}</span>
        {RANKING_KEYS.map((key) => (
          <Chip key={key} isChosen={key === rankedBy} onClick={() => setRankedBy(key)}>
            {t(RANKING_LABELS[key])}
          </Chip>
        ))}
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('Export leaderboard')}
          title={t('Export leaderboard')}
          onClick={() => void saveCsv(leaderboardCsv(ranked), 'leaderboard.csv')}
        >
          <Download aria-hidden />
        </Button>
      </div>
      <DataTable label={t('Leaderboard')} columns={columns} rows={ranked} rowKey={({ id }) => id} />
    </div>
  )
}
