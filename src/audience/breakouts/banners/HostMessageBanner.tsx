/*
 * Shows the host's messages as a stack of cards that leave by themselves after a time that grows
 * with their length. A card goes in two steps: it is first marked as leaving, and shortly
 * afterwards the owner of the list is told to drop it. Hovering a card stops its own clock, while
 * focus in the list or a list that scrolls holds back all cards whose time is up.
 */
import { Megaphone, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import type { HostBreakoutMessage } from '../Breakouts'
import './banners.css'

const RECHECK_MS = 1_000
const LEAVING_MS = 300

/**
 * Five characters give 6,250 ms. From 280 characters on the cap of 20 seconds applies.
 */
const displayMsOf = (message: string) => Math.min(20_000, 6_000 + 50 * message.length)

/** Somebody may still be reading: the list scrolls, or holds the focus. */
const isBeingRead = (list: HTMLElement | null | undefined) =>
  !!list && (list.scrollHeight > list.clientHeight + 1 || list.contains(document.activeElement))

function HostMessageCard({
  id,
  message,
  onDismiss,
}: HostBreakoutMessage & { onDismiss: (id: number) => void }) {
  const t = useTranslation()
  const card = useRef<HTMLDivElement>(null)
  const [isHovered, setIsHovered] = useState(false)
  const [isLeaving, setIsLeaving] = useState(false)

  useEffect(() => {
    // Hovering runs the cleanup and so cancels the timer; when the pointer leaves, the full
    // display time starts again.
    if (isHovered) return undefined
    const leave = () => {
      // The new timer goes into the same variable, so the cleanup cancels whichever wait is
      // current.
      if (isBeingRead(card.current?.parentElement)) timer = setTimeout(leave, RECHECK_MS)
      else setIsLeaving(true)
    }
    let timer = setTimeout(leave, displayMsOf(message))
    return () => clearTimeout(timer)
  }, [isHovered, message])

  useEffect(() => {
    if (!isLeaving) return undefined
    // Nothing sets isLeaving back, so a card that has begun to leave always goes. A new onDismiss
    // identity would restart this wait, so callers should pass a stable function.
    const timer = setTimeout(() => onDismiss(id), LEAVING_MS)
    return () => clearTimeout(timer)
  }, [isLeaving, id, onDismiss])

  return (
    <div
      ref={card}
      role="status"
      data-leaving={isLeaving || undefined}
      className="hv-host-message flex items-start gap-3 rounded-2xl border border-primary/50 bg-popover p-4 pr-2"
      onPointerEnter={() => setIsHovered(true)}
      onPointerLeave={() => setIsHovered(false)}
    >
      <span className="grid size-9 shrink-0 place-items-center rounded-full bg-primary text-primary-foreground">
        <Megaphone aria-hidden className="size-4" />
      </span>
      <div className="min-w-0 grow">
        <h2 className="text-xs font-medium text-muted-foreground">{t('Message from Host')}</h2>
        <p className="whitespace-pre-wrap wrap-anywhere">{message.trim()}</p>
      </div>
      <Button variant="ghost" size="icon" aria-label={t('Dismiss')} onClick={() => setIsLeaving(true)}>
        <X aria-hidden />
      </Button>
    </div>
  )
}

interface HostMessageBannerProps {
  broadcasts: readonly HostBreakoutMessage[]
  onDismiss: (id: number) => void
}

/** The stack of what the host wrote to the rooms. Each card leaves by itself once it could be read. */
export function HostMessageBanner({ broadcasts, onDismiss }: HostMessageBannerProps) {
  const t = useTranslation()
  const list = useRef<HTMLElement>(null)
  // Ids count up from 1, so a falsy value means that there is no card.
  const lastId = broadcasts.at(-1)?.id
  // Scrolls to the top of the newest card, so a long message is read from its start. Removing an
  // older card keeps lastId and does not move the list.
  useEffect(() => {
    const last = list.current?.lastElementChild
    if (lastId && list.current && last instanceof HTMLElement) list.current.scrollTop = last.offsetTop
  }, [lastId])
  // This return has to follow the hooks, which must run in the same order at every render.
  if (broadcasts.length === 0) return null
  return (
    <section
      ref={list}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- The list scrolls, also by keyboard.
      tabIndex={0}
      aria-label={t('Message from Host')}
      data-studio-bottom-notice
      className="hv-host-messages focus-ring z-60 flex flex-col gap-2"
    >
      {broadcasts.map((broadcast) => (
        <HostMessageCard key={broadcast.id} {...broadcast} onDismiss={onDismiss} />
      ))}
    </section>
  )
}
