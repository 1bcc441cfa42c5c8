import { useSearchParams } from 'react-router'
import { locationOfTab, queryForTab } from './consoleAddress'

/** The location that the address names, and the ways to change it. */
export function useConsoleAddress() {
  const [query, setQuery] = useSearchParams()
  return {
    ...locationOfTab(query.get('tab') ?? ''),
    query,
    /** The dialog that the screen is asked to open once, such as "invite". */
    action: query.get('action'),
    /** Opens a section or sub-tab by any of its `tab` values, with parameters for its screen. */
    setConsoleTab: (tab: string, parameters?: Record<string, string>) => {
      const next = queryForTab(query, tab, parameters)
      setQuery(next, { replace: next.toString() === query.toString() })
    },
    /** Takes `action` out of the address, so that a reload does not open the dialog again. */
    consumeAction: () =>
      setQuery(
        [...query].filter(([name]) => name !== 'action'),
        { replace: true },
      ),
  }
}
