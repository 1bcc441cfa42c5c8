import type { ReactNode } from 'react'
import { BrandLogo } from '@/components/branding/BrandLogo'

interface SessionScreenProps {
  title: string
  message?: string
  /** Interrupts a screen reader: something went wrong. */
  isAlert?: boolean
  /** The ways on; the first one is the main one. */
  children: ReactNode
}

/** Stands in for the page when the session, not the page, has something to say. */
export function SessionScreen({ title, message, isAlert = false, children }: SessionScreenProps) {
  return (
    <main className="flex min-h-dvh flex-col items-center justify-center px-6 py-12 text-center">
      <BrandLogo size={56} />
      <div role={isAlert ? 'alert' : 'status'} className="mt-7 flex flex-col gap-2">
        <h1 className="text-2xl font-semibold tracking-tight text-balance">{title}</h1>
        {message && <p className="max-w-sm text-pretty text-muted-foreground">{message}</p>}
      </div>
      <div className="mt-7 flex w-full max-w-xs flex-col gap-2">{children}</div>
    </main>
  )
}
