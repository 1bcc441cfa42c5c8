import type { ReactNode } from 'react'

/** The ways out below a card: one at each side, below each other where they are too long for that. */
export const OtherDoors = ({ children }: { children: ReactNode }) => (
  <nav className="mt-6 flex w-full flex-wrap justify-between gap-x-4 gap-y-5 px-1">{children}</nav>
)
