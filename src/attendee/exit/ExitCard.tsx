/*
 * Frames its children as a titled section that takes its accessible name from the heading. Props
 * from the caller are spread last, so a `className` replaces the card's own.
 */
import { useId, type ComponentProps } from 'react'

/** One titled section of the exit page. */
export function ExitCard({ title, children, ...props }: ComponentProps<'section'> & { title: string }) {
  const titleId = useId()
  return (
    <section
      aria-labelledby={titleId}
      className="flex w-full flex-col items-center gap-3 rounded-2xl border bg-card p-5 motion-safe:animate-rise"
      {...props}
    >
      <h2 id={titleId} className="text-base font-semibold tracking-tight">
        {title}
      </h2>
      {children}
    </section>
  )
}
