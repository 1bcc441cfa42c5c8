import type { ReactNode } from 'react'

export interface PageLayoutProps {
  /** The page's key in the registry; it decides between a padded and a full-screen page. */
  currentPageName: string
  children: ReactNode
}

/** The frame around every registry page: safe areas, the phone app's back bar and the content's side margins. */
export const PageLayout = ({ children }: PageLayoutProps) => (
  <div className="native-safe-page">{children}</div>
)
