import {
  type InfiniteData,
  keepPreviousData,
  useInfiniteQuery,
  useQuery,
  useQueryClient,
} from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import type { CommerceOrder } from '@/elements/records/selling/commerce'
import { commerceApi } from '@/elements/selling/commerceApi'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { useLastAnswer } from '@/lib/api/useLastAnswer'
import { isRefundPending } from '../refunds/refundRules'

const PAGE_SIZE = 50
const FIRST_RECHECK_MS = 3_000
const LONGEST_RECHECK_MS = 60_000
const ORDERS_KEY = ['orders']
const LIST_KEY = [...ORDERS_KEY, 'list']

type OrderPages = InfiniteData<Awaited<ReturnType<typeof commerceApi.listOrders>>>

/** The orders that fit, with the sales figures. While a refund is pending it asks again, ever more slowly. */
export function useOrders() {
  const cache = useQueryClient()
  /** An empty status stands for all. */
  const [filter, setFilter] = useState({ search: '', status: '' })
  const [pendingSince, setPendingSince] = useState<number | null>(null)
  const list = useInfiniteQuery({
    ...ASKED_ONCE,
    // Whoever comes back the next day finds what was ordered since.
    staleTime: 0,
    queryKey: [...LIST_KEY, filter],
    queryFn: ({ pageParam: limit }) => commerceApi.listOrders({ ...filter, limit: String(limit) }),
    initialPageParam: PAGE_SIZE,
    getNextPageParam: ({ hasMore }, _, limit) => (hasMore ? limit + PAGE_SIZE : undefined),
    // Each page begins with the newest order, so the last one holds all.
    maxPages: 1,
    select: ({ pages }) => pages.flatMap(({ data = [] }) => data),
    placeholderData: keepPreviousData,
    refetchInterval({ state: { dataUpdatedAt, errorUpdatedAt } }) {
      if (pendingSince === null) return false
      const pendingMs = Math.max(dataUpdatedAt, errorUpdatedAt) - pendingSince
      return Math.min(LONGEST_RECHECK_MS, FIRST_RECHECK_MS + pendingMs)
    },
  })
  const { data, dataUpdatedAt } = list
  const orders = useLastAnswer(data)
  const isPending = orders?.some(isRefundPending) ?? false
  if (isPending !== (pendingSince !== null)) setPendingSince(isPending ? dataUpdatedAt : null)

  // The figures are read after the orders, and again whenever those have changed.
  const { data: figures, refetch: readFigures } = useQuery({
    ...ASKED_ONCE,
    queryKey: [...ORDERS_KEY, 'figures'],
    queryFn: () => commerceApi.getAnalytics(),
    enabled: !list.isPending,
  })
  useEffect(() => {
    if (orders) void readFigures({ cancelRefetch: false })
  }, [orders, readFigures])

  const refresh = () => void cache.invalidateQueries({ queryKey: ORDERS_KEY })

  /** Shows an order that the server has answered in place of its row, and reads the rest again. */
  function merge(order: CommerceOrder | null) {
    const merged = (listed: CommerceOrder) => (listed._id === order?._id ? order : listed)
    cache.setQueriesData<OrderPages>(
      { queryKey: LIST_KEY },
      (held) =>
        held && { ...held, pages: held.pages.map((page) => ({ ...page, data: page.data?.map(merged) })) },
    )
    refresh()
  }

  return { list, orders, figures: figures?.data, filter, setFilter, merge, refresh }
}

export type Orders = ReturnType<typeof useOrders>
