/*
 * Shows the search field, the four selects and the sort controls above the leads. It keeps no
 * state: the current choices arrive in `view`, and each control reports just its own change
 * through `set`, which the parent merges. The choices for tags and webinars are gathered from the
 * loaded leads, while those for source and score are fixed.
 */
import { ArrowDown, ArrowUp } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { SearchField } from '@/components/ui/SearchField'
import { Chip } from '@/dashboard/schedule/fields/sections'
import { text, useTranslation } from '@/lib/language/translate'
import type { Lead, LeadView } from './lead'

/**
 * The first item of each pair is the value stored in `view.sortBy`, the second its label.
 */
const SORT_CHOICES = [
  ['created_date', text('Date')],
  ['score', text('Score')],
  ['time', text('Time in Session')],
] as const

interface LeadFiltersProps {
  /** All that are loaded: they say which tags and webinars there are. */
  leads: readonly Lead[]
  view: LeadView
  /**
   * Takes just the fields that change; the others must be kept by whoever passes this in.
   */
  set: (changes: Partial<LeadView>) => void
}

/** Search, filters and order of the leads. */
export function LeadFilters({ leads, view, set }: LeadFiltersProps) {
  const t = useTranslation()
  // The map removes duplicates: two leads tagged "vip" give a single choice, in the place where
  // the tag was first met.
  const tags = new Map(leads.flatMap((lead) => lead.tags.map((tag) => [tag, tag] as const)))
  // Keyed by id, so two webinars of the same title stay apart. If leads of one webinar carry
  // different titles, the last one met is shown. Leads whose webinar has no id offer nothing to
  // filter by and are skipped.
  const webinars = new Map(
    leads.flatMap(({ webinar }) =>
      webinar?.id ? [[webinar.id, webinar.title || t('Webinar')] as const] : [],
    ),
  )
  // Choosing "Lead capture" also sets the webinar back to "all". The webinar select is disabled
  // for that source, so a webinar chosen earlier would otherwise go on filtering with no way to
  // clear it. Changing the sort field leaves the direction as it is.
  return (
    <div className="grid grid-cols-2 gap-2 md:grid-cols-4 xl:grid-cols-6">
      <SearchField
        className="col-span-full xl:col-span-2"
        placeholder={t('Search by name, email, or company...')}
        value={view.search}
        onChange={(search) => set({ search })}
      />
      <ChoiceSelect
        className="gap-1 px-2.5 text-sm md:px-3"
        aria-label={t('Filter by source')}
        value={view.source}
        choices={[
          ['all', t('All Sources')],
          ['lead_capture', t('Lead capture')],
          ['webinar_registration', t('Webinar')],
        ]}
        onChange={(source) => set({ source, ...(source === 'lead_capture' && { webinar: 'all' }) })}
      />
      <ChoiceSelect
        className="gap-1 px-2.5 text-sm md:px-3"
        aria-label={t('Filter by webinar')}
        disabled={view.source === 'lead_capture'}
        value={view.webinar}
        choices={[['all', t('All Webinars')], ...webinars]}
        onChange={(webinar) => set({ webinar })}
      />
      <ChoiceSelect
        className="gap-1 px-2.5 text-sm md:px-3"
        aria-label={t('Filter by score')}
        value={view.score}
        choices={[
          ['all', t('All Scores')],
          ['hot', t('🔥 Hot (80+)')],
          ['warm', t('⚡ Warm (50-79)')],
          ['cold', t('❄️ Cold (<50)')],
        ]}
        onChange={(score) => set({ score })}
      />
      <ChoiceSelect
        className="gap-1 px-2.5 text-sm md:px-3"
        aria-label={t('Filter by tag')}
        value={view.tag}
        choices={[['all', t('All Tags')], ...tags]}
        onChange={(tag) => set({ tag })}
      />
      <div className="col-span-full flex flex-wrap items-center gap-1.5 pt-1">
        <span className="text-xs text-muted-foreground max-sm:sr-only">{t('Sort by:')}</span>
        {SORT_CHOICES.map(([sortBy, label]) => (
          <Chip key={sortBy} isChosen={sortBy === view.sortBy} onClick={() => set({ sortBy })}>
            {t(label)}
          </Chip>
        ))}
        <Button
          variant="ghost"
          size="icon"
          aria-label={view.isAscending ? t('Ascending') : t('Descending')}
          onClick={() => set({ isAscending: !view.isAscending })}
        >
          {view.isAscending ? <ArrowUp aria-hidden /> : <ArrowDown aria-hidden />}
        </Button>
      </div>
    </div>
  )
}
