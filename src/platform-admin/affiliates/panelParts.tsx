import type { ReactNode } from 'react'
import { ErrorText } from '@/components/ui/ErrorText'

/** The head of a panel that may stand under the title of a tab. */
export const PanelHeading = ({
  title,
  text,
  children,
}: {
  title: string
  text: string
  children?: ReactNode
}) => (
  <header className="flex flex-wrap items-start justify-between gap-x-6 gap-y-3">
    <div className="min-w-0 flex-1 basis-56">
      <h3 className="font-semibold tracking-tight">{title}</h3>
      <p className="mt-0.5 text-sm text-pretty text-muted-foreground">{text}</p>
    </div>
    {children}
  </header>
)

/** Why the last press did nothing. It stays in sight above a list that scrolls. */
export const MessageLine = ({ message }: { message: string }) => (
  <output className="sticky top-2 z-10 rounded-lg border border-destructive/40 bg-card px-4 py-2.5 empty:hidden">
    {message && <ErrorText>{message}</ErrorText>}
  </output>
)
