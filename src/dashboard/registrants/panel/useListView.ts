/*
 * Narrows the registrants by filter and search, sorts them and hands the result to `usePage`. The
 * hook holds the search text, the filter and the order; the matching rows are worked out again
 * when one of these or the list changes.
 */
import { useMemo, useState } from 'react'
import type { DataTableSort, SortDirection } from '@/components/tables/DataTable'
import { usePage } from '@/components/tables/listPages'
import { matchesSearch } from '@/lib/matchesSearch'
import {
  displayNameOf,
  emailKeyOf,
  groupOfStatus,
  type Registrant,
  registrationStatus,
} from '../model/registrant'

/** Under which filter a row stands. One that is changing stays where it was until the server has confirmed it. */
export function filterOf(registrant: Registrant): string {
  // A row that already reads `cancelled`, ahead of the server's answer, is still judged by the
  // status in `optimisticFrom`.
  const status = registrant.optimisticFrom ?? registrationStatus(registrant)
  const group = groupOfStatus(status)
  // People who wait are filtered by their exact status; the others share two filters.
  if (group === 'waiting') return status
  return group === 'in' ? 'in' : 'turned_away'
}

const SORT_TEXTS: Record<string, ((registrant: Registrant) => string) | undefined> = {
  name: displayNameOf,
  email: emailKeyOf,
  status: registrationStatus,
}
/**
 * Dates are compared as text, which gives the order of time only if they share one format, such as
 * ISO 8601. A missing date comes first when ascending.
 */
const registeredAtOf = ({ registeredAt }: Registrant) => registeredAt ?? ''
const collator = new Intl.Collator()

/** The rows that search and filter leave, in the chosen order, and the page of them that is shown. */
export function useListView(registrants: readonly Registrant[]) {
  const [search, setSearch] = useState('')
  const [filter, setFilter] = useState('all')
  const [order, setOrder] = useState<Omit<DataTableSort, 'onChange'>>({
    key: 'registeredAt',
    direction: 'desc',
  })
  const matching = useMemo(() => {
    const textOf = SORT_TEXTS[order.key] ?? registeredAtOf
    const sign = order.direction === 'asc' ? 1 : -1
    return registrants
      .filter((one) => filter === 'all' || filterOf(one) === filter)
      .filter((one) => matchesSearch(search, `${displayNameOf(one)} ${one.email} ${one.phone ?? ''}`))
      .toSorted((one, other) => sign * collator.compare(textOf(one), textOf(other)))
  }, [registrants, search, filter, order])
  const page = usePage(matching, JSON.stringify([search, filter, order]))
  // Without a direction, choosing the ascending column again turns it to descending; another
  // column begins ascending.
  const onChange = (key: string, direction?: SortDirection) =>
    setOrder({
      key,
      direction: direction ?? (key === order.key && order.direction === 'asc' ? 'desc' : 'asc'),
    })
  return { search, setSearch, filter, setFilter, sort: { ...order, onChange }, matching, page }
}

export type ListView = ReturnType<typeof useListView>
