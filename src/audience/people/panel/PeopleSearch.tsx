import { ListFilter, Search } from 'lucide-react'
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { Input } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { People } from '../People'
import { IconActionButton } from '../quick-actions/IconActionButton'
import { PEOPLE_FILTERS, type PeopleFilter } from '../roster/peopleSections'

/** The search field and the filters of the list. */
export function PeopleSearch({ view }: Pick<People, 'view'>) {
  const t = useTranslation()
  const { searchTerm, filters } = useLive(view)
  const setFilter = (name: PeopleFilter, isOn: boolean) =>
    view.patch({ filters: isOn ? [...filters, name] : filters.filter((one) => one !== name) })
  return (
    <div className="relative flex gap-1.5">
      <Search
        aria-hidden
        className="pointer-events-none absolute top-1/2 left-3 size-4 -translate-y-1/2 text-muted-foreground"
      />
      <Input
        type="search"
        className="pl-9"
        aria-label={t('Search people')}
        placeholder={t('Search people')}
        value={searchTerm}
        onChange={({ target }) => view.patch({ searchTerm: target.value })}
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
