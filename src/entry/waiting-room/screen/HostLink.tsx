/*
 * Provides the decorative pictures of the waiting room: guest and host joined by dots, a glow for
 * a host who is there, and a closed door for the end. They are hidden from screen readers and keep
 * no state; the parent's props decide how they look.
 */
import { DoorClosed, UserRound } from 'lucide-react'
import { ProfilePhoto } from '@/components/ui/ProfilePhoto'
import { initialsOf } from '@/lib/initials'
import { cn } from '@/lib/look/classNames'
import type { WaitingNotice } from './describeWaiting'

/**
 * Delays in seconds, which also serve as React keys and so must differ. Two seconds are subtracted
 * from each, giving -2 to -1.2: a negative delay starts the animation partway through, so the dots
 * are out of step from the first frame.
 */
const DOTS = [0, 0.2, 0.4, 0.6, 0.8]

interface HostLinkProps {
  /**
   * If it is empty or only spaces, a person icon takes the place of the initials.
   */
  name: string
  isHostHere: boolean
  mood: WaitingNotice['mood']
}

/**
 * Draws the guest and the host with a line of dots between them. The text beside it says the same.
 */
export function HostLink({ name, isHostHere, mood }: HostLinkProps) {
  // Colours the dots only. The host's circle follows `isHostHere` separately, so the line can be
  // green while the host's side is still dashed.
  const isAlive = mood === 'waiting' || mood === 'joining'
  return (
    <div aria-hidden className="flex items-center gap-4">
      <ProfilePhoto
        className="size-14 ring-4 ring-primary/15 sm:size-16"
        fallback={name.trim() ? initialsOf(name) : <UserRound className="size-7" />}
        fallbackClassName="text-xl"
      />
      <span className="flex items-center gap-2.5">
        {DOTS.map((delay) => (
          <span
            key={delay}
            className={cn(
              'size-2 rounded-full transition-colors duration-500 motion-safe:animate-breathe',
              isAlive ? 'bg-success' : 'bg-muted-foreground/40',
            )}
            style={{ animationDelay: `${delay - 2}s` }}
          />
        ))}
      </span>
      <span className="relative">
        <span
          className={cn(
            'grid size-14 place-items-center rounded-full border-2 sm:size-16 transition-colors duration-500',
            isHostHere
              ? 'border-success/60 bg-success/10 text-success'
              : 'border-dashed border-input text-muted-foreground',
          )}
        >
          <UserRound className="size-7" />
        </span>
        {isHostHere && (
          <span className="absolute right-0.5 bottom-0.5 size-4 rounded-full border-3 border-card bg-success" />
        )}
      </span>
    </div>
  )
}

/** A soft light from the host's side that goes on when somebody is there to open. */
export function HostLight({ isOn }: { isOn: boolean }) {
  // The element stays mounted and only its opacity changes, so the light can fade both in and out.
  // It covers its container, and `pointer-events-none` lets clicks through to what lies beneath.
  return (
    <span
      aria-hidden
      className={cn(
        'pointer-events-none absolute inset-0 max-lg:-bottom-6 bg-[radial-gradient(ellipse_70%_60%_at_100%_100%,hsl(var(--success)/0.13),transparent)] transition-opacity duration-1000',
        !isOn && 'opacity-0',
      )}
    />
  )
}

/** Replaces the `HostLink` when the waiting is over. */
export function ClosedDoor() {
  return (
    <span
      aria-hidden
      className="grid size-14 place-items-center rounded-full border bg-muted text-muted-foreground sm:size-16"
    >
      <DoorClosed className="size-7" />
    </span>
  )
}
