import type { ReactNode } from 'react'
import { BrandLogo } from '@/components/branding/BrandLogo'

interface NoticeScreenProps {
  /** A short mark above the title, such as "404". */
  code?: string
  title: string
  message?: string
  /** "alert" interrupts a screen reader: something went wrong. */
  role?: 'status' | 'alert'
  /** Above the words; the brand's logo where nothing else is given. */
  picture?: ReactNode
  /** Buttons and links that lead on; the first one is the main one. */
  children?: ReactNode
}

/** Stands in for a page when the application itself has something to say. */
export function NoticeScreen({
  code,
  title,
  message,
  role = 'status',
  picture,
  children,
}: NoticeScreenProps) {
  return (
    <main className="flex min-h-dvh flex-col items-center justify-center bg-[radial-gradient(ellipse_90%_62%_at_50%_0,hsl(var(--primary)/0.16),transparent_72%)] px-6 py-12 text-center">
      {picture ?? <BrandLogo size={56} />}
      <div role={role} className="mt-7 flex flex-col items-center gap-2">
        {code && <p className="font-semibold tracking-widest text-muted-foreground tabular-nums">{code}</p>}
        <h1 className="max-w-lg text-2xl font-semibold tracking-tight text-balance">{title}</h1>
        {message && (
          <p className="line-clamp-6 max-w-md text-base text-pretty wrap-anywhere text-muted-foreground">
            {message}
          </p>
        )}
      </div>
      {children && <div className="mt-7 flex w-full max-w-xs flex-col gap-2">{children}</div>}
    </main>
  )
}
