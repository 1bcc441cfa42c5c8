/*
 * Edits the search term and the filters in the shared `view`, and keeps no copy of its own. Each
 * keystroke and each checked filter is written at once with `patch`, and the list of people, which
 * reads the same view, follows from there. The filter entries come from the keys of
 * `PEOPLE_FILTERS`, so a filter added there appears here without a change.
 */
import { ListFilter } from 'lucide-react'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { SearchField } from '@/components/ui/SearchField'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { People } from '../People'
import { IconActionButton } from '../quick-actions/IconActionButton'
import { PEOPLE_FILTERS, type PeopleFilter } from '../roster/peopleSections'

/** The search field and the filters of the list. */
export function PeopleSearch({ view }: Pick<People, 'view'>) {
  const t = useTranslation()
  const { searchTerm, filters } = useLive(view)
  // Builds a new array each time and leaves the one in the view untouched. Turning on B with [A]
  // gives [A, B], and turning A off then gives [B]. An entry that is on can only be switched off,
  // so no name gets in twice.
  const setFilter = (name: PeopleFilter, isOn: boolean) =>
    view.patch({ filters: isOn ? [...filters, name] : filters.filter((one) => one !== name) })
  return (
    <div className="flex gap-1.5">
      <SearchField
        className="flex-1"
        placeholder={t('Search people')}
        value={searchTerm}
        onChange={(typed) => view.patch({ searchTerm: typed })}
      />
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <IconActionButton label={t('Filter people')} variant={filters.length > 0 ? 'default' : 'outline'}>
            <ListFilter aria-hidden />
          </IconActionButton>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          {(Object.keys(PEOPLE_FILTERS) as PeopleFilter[]).map((name) => (
            <DropdownMenuCheckboxItem
              key={name}
              checked={filters.includes(name)}
              onCheckedChange={(isOn) => setFilter(name, isOn)}
            >
              {t(PEOPLE_FILTERS[name].label)}
            </DropdownMenuCheckboxItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  )
}
