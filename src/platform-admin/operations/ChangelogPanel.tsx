/*
 * Shows deploy entries page by page, with a row of buttons that narrows them to one category. The
 * chosen category is part of the list's key, so a new choice loads other entries and starts again
 * at the first page. `usePagedList` holds the offset and the query, `AdminList` decides between
 * rows, loading, failure and emptiness, and `AdminPager` moves the offset. Entries may spell their
 * deploy fields in snake case or camel case, and both are read.
 */
import { Cog, Gift, History, Sparkles, Wrench } from 'lucide-react'
import { useState } from 'react'
import type { ChangelogEntry } from '@protocol/staffOperations'
import { Badge } from '@/components/ui/Badge'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { platformAdminApi } from '../client'
import { ICON_TINTS } from '../kit/cards'
import { AdminChoices } from '../kit/controls'
import { formatAdminDateTime, formatAdminRelativeTime } from '../kit/formats'
import { AdminPanelHeader } from '../kit/headers'
import { AdminList, AdminPager } from '../kit/lists'
import { usePagedList } from '../kit/paging'

/**
 * Both the number of entries asked for and the threshold of the pager: 20 entries show no pager,
 * 21 do.
 */
const PAGE_SIZE = 20
const GRAY = 'bg-foreground/8 text-muted-foreground'

/**
 * An `id` does two jobs: it is sent to the server as the filter, and it is matched against
 * `entry.category` to pick icon and tint. The labels are only marked with `text` here and go
 * through `t` at render, when the language is known.
 */
const CATEGORIES = [
  { id: 'feature', label: text('Features'), Icon: Gift, tint: ICON_TINTS.green },
  { id: 'fix', label: text('Fixes'), Icon: Wrench, tint: ICON_TINTS.amber },
  { id: 'improvement', label: text('Improvements'), Icon: Sparkles, tint: ICON_TINTS.cyan },
  { id: 'internal', label: text('Internal{#changes}'), Icon: Cog, tint: GRAY },
]

/**
 * Also the fallback React key of an entry without an `id`.
 */
const shaOf = (entry: ChangelogEntry) => entry.deploy_sha ?? entry.deploySha

function ChangelogEntryCard({ entry }: { entry: ChangelogEntry }) {
  const t = useTranslation()
  // A category that isn't in the list yields `{}`, so the defaults apply: sparkles on gray. The
  // badge still shows the category's own word.
  const { Icon = Sparkles, tint = GRAY } = CATEGORIES.find(({ id }) => id === entry.category) ?? {}
  const deployedAt = entry.deployed_at ?? entry.deployedAt
  // Without a hash its span is empty and hidden, so it leaves no extra gap in the row. The last
  // span joins what exists: source "ci" and branch "main" give "ci / main", and with neither it
  // reads "database".
  return (
    <li className="flex gap-4 rounded-xl border bg-card p-4">
      <span className={cn('grid size-10 shrink-0 place-items-center rounded-xl', tint)}>
        <Icon aria-hidden className="size-5" />
      </span>
      <div className="flex min-w-0 flex-1 flex-col gap-1.5">
        <div className="flex flex-wrap items-center gap-2">
          <h3 className="font-semibold">{t(entry.title)}</h3>
          <Badge variant="secondary" className={tint}>
            {entry.category}
          </Badge>
          {entry.impact && <Badge variant="outline">{entry.impact}</Badge>}
        </div>
        <p className="text-sm whitespace-pre-line">{t(entry.summary)}</p>
        <p className="flex flex-wrap gap-x-3 text-xs text-muted-foreground">
          <span>{t('Deployed {value}', { value: formatAdminRelativeTime(deployedAt) })}</span>
          <span className="font-mono empty:hidden">{shaOf(entry)?.slice(0, 7)}</span>
          <span>{[entry.source || 'database', entry.branch].filter(Boolean).join(' / ')}</span>
        </p>
      </div>
      <p className="hidden text-xs text-muted-foreground tabular-nums @2xl:block">
        {formatAdminDateTime(deployedAt)}
      </p>
    </li>
  )
}

/** What the latest deploys have changed. */
export default function ChangelogPanel() {
  const t = useTranslation()
  const [category, setCategory] = useState('')
  const list = usePagedList({
    key: ['platform-admin', 'changelog', category],
    size: PAGE_SIZE,
    // `page` brings `limit` and `offset`; the third page asks for limit 20 and offset 40.
    load: (page) => platformAdminApi.changelog({ category, ...page }),
  })
  // Empty until the first answer, but `AdminList` checks for loading first, so the empty message
  // doesn't flash.
  const entries = list.query.data?.entries ?? []
  return (
    <>
      <AdminPanelHeader
        title={t('Changelog')}
        subtitle={t('Recent deploys and plain-language changes')}
        query={list.query}
      />
      <AdminChoices
        label={t('Category')}
        value={category}
        onChange={setCategory}
        options={[['', t('All')], ...CATEGORIES.map(({ id, label }) => [id, t(label)] as const)]}
      />
      <AdminList
        query={list.query}
        isEmpty={entries.length === 0}
        emptyIcon={History}
        words={{
          loading: t('Loading changelog'),
          failed: t('Failed to load changelog'),
          empty: category ? t('No changes of this kind yet') : t('No changelog entries yet'),
        }}
      >
        <ul className="flex flex-col gap-3">
          {entries.map((entry) => (
            <ChangelogEntryCard key={entry.id ?? shaOf(entry)} entry={entry} />
          ))}
        </ul>
      </AdminList>
      {list.total > PAGE_SIZE && <AdminPager list={list} />}
    </>
  )
}
