import { focusManager, QueryCache, QueryClient } from '@tanstack/react-query'
import { isFinalRefusal } from '@/lib/api/ApiError'
import { isReadLongAgo } from '@/lib/api/isReadLongAgo'
import { subscribeRoomMoved } from '@/lib/api/roomMoved'
import { knownAccount } from '@/lib/language/AppLocaleProvider'
import { isLiveSessionPage } from '@/lib/live/liveSession'
import { logFailure } from '@/lib/logging/logFailure'

/** Repeats a request after a failure of the network or the server, but not after a refusal. */
const shouldAskAgain = (failureCount: number, error: unknown): boolean =>
  failureCount < 2 && !isFinalRefusal(error)

/** The one cache of what the API answered, for the life of the page. */
export const queryClient = new QueryClient({
  queryCache: new QueryCache({
    // Screens say only that something could not be loaded. The rest of a key may hold a link's secret.
    onError: (error, { queryKey: [name] }) => logFailure(`[Query] ${String(name)} failed:`, error),
  }),
  defaultOptions: {
    queries: {
      retry: shouldAskAgain,
      // By default, queries wait while the device has no network. Screens would take such a pause for
      // an empty answer, and say that there is no such event.
      networkMode: 'always',
      refetchOnReconnect: true,
      // Returning to a meeting must not repeat every request of the page. Queries that need fresher
      // data set this themselves.
      refetchOnWindowFocus: (query) => !isLiveSessionPage() && isReadLongAgo(query),
    },
  },
})

// A laptop that wakes up has no network for a moment: its reads would fail, and every screen would say so.
focusManager.setEventListener((onFocus) => {
  const onReturn = () => {
    if (navigator.onLine) onFocus()
  }
  const listening = new AbortController()
  window.addEventListener('visibilitychange', onReturn, listening)
  window.addEventListener('online', onReturn, listening)
  return () => listening.abort()
})

// The whole application speaks the account's language.
queryClient.getQueryCache().subscribe(({ query: { queryKey, state } }) => {
  if (queryKey.length === 1 && queryKey[0] === 'account') knownAccount.set(state.data)
})

// The room's data now comes from another place, so every query reads again.
subscribeRoomMoved(() => void queryClient.invalidateQueries())
