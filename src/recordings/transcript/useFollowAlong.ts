import {
  type FocusEvent,
  type KeyboardEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'

const PAUSE_MS = 8_000
const SCROLL_KEYS = ['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End', ' ']

interface Followed {
  activeIndex: number
  query: string
  seekVersion: number
}

/** Keeps the current line of a list centered, except for some seconds after the user has touched the list. */
export function useFollowAlong({ activeIndex, query, seekVersion }: Followed) {
  const list = useRef<HTMLDivElement>(null)
  /** The last position that was set here: a scroll to any other is the user's. */
  const ownTop = useRef(0)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // A pause also ends when the user searches or seeks.
  const occasion = `${seekVersion} ${query}`
  const [pausedIn, setPausedIn] = useState<string | null>(null)
  if (pausedIn !== null && pausedIn !== occasion) setPausedIn(null)
  const isFollowing = pausedIn === null && !query.trim()

  const resume = () => setPausedIn(null)
  function pause() {
    setPausedIn(occasion)
    clearTimeout(timer.current)
    timer.current = setTimeout(resume, PAUSE_MS)
  }
  const scrollTo = useEffectEvent((top: number) => {
    if (!list.current) return
    list.current.scrollTop = top
    ownTop.current = list.current.scrollTop
  })
  const center = useEffectEvent(() => {
    const box = list.current
    const line = box?.querySelector('[aria-current=true]')?.getBoundingClientRect()
    if (!box || !line || !isFollowing) return
    const above = Math.max(0, (box.clientHeight - line.height) / 2)
    scrollTo(box.scrollTop + line.top - box.getBoundingClientRect().top - above)
  })

  useLayoutEffect(() => center(), [activeIndex, isFollowing, occasion])
  useLayoutEffect(() => {
    if (query.trim()) scrollTo(0)
  }, [query])
  useEffect(() => {
    // Lines are drawn as they come near, which moves the ones below them.
    const sizes = new ResizeObserver(() => center())
    if (list.current?.firstElementChild) sizes.observe(list.current.firstElementChild)
    return () => {
      sizes.disconnect()
      clearTimeout(timer.current)
    }
  }, [])

  const listProps = {
    ref: list,
    onWheel: pause,
    onTouchMove: pause,
    onPointerDown: pause,
    onKeyDown: ({ key }: KeyboardEvent) => SCROLL_KEYS.includes(key) && pause(),
    onFocus: ({ relatedTarget }: FocusEvent) => relatedTarget && pause(),
    onScroll: () => Math.abs((list.current?.scrollTop ?? 0) - ownTop.current) >= 1 && pause(),
  }
  return { listProps, resume }
}
