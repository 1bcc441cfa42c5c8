import type { CSSProperties, ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'
import { isPhoneAppRuntime } from './isPhoneAppRuntime'
import { NativeBackBar } from './NativeBackBar'

/** Pages that bring their own frame and use the whole window. */
const FULL_SCREEN_PAGES = new Set([
  'Studio',
  'Setup',
  'Landing',
  'Admin',
  'Dashboard',
  'Onboarding',
  'Register',
  'MeetingNotes',
  'SharedClip',
  'SharedPresentation',
  'Viewer',
  'Replay',
  'EventLanding',
  'ExitPage',
  'WebinarPublicLanding',
  'WaitingRoom',
  'PostEventReplay',
  'WebinarLanding',
  'Checkout',
  'CheckoutSuccess',
])

/** Pages that people reach from elsewhere and that have no way back of their own. */
const PAGES_WITH_BACK_BAR = new Set([
  'EventLanding',
  'MeetingNotes',
  'PostEventReplay',
  'Register',
  'Replay',
  'SharedClip',
  'SharedPresentation',
  'WebinarLanding',
  'WebinarPublicLanding',
])

export interface PageLayoutProps {
  /** The page's key in the registry; it decides between a padded and a full-screen page. */
  currentPageName: string
  children: ReactNode
}

/** The frame around every registry page: safe areas, the phone app's back bar and the content's side margins. */
export function PageLayout({ currentPageName, children }: PageLayoutProps) {
  const isFullScreen = FULL_SCREEN_PAGES.has(currentPageName)
  const hasBackBar = PAGES_WITH_BACK_BAR.has(currentPageName) && isPhoneAppRuntime()
  if (isFullScreen && !hasBackBar) return children
  return (
    <div
      className={cn(
        'native-safe-page min-h-dvh bg-background',
        'pt-[env(safe-area-inset-top)] pr-[env(safe-area-inset-right)] pb-[env(safe-area-inset-bottom)] pl-[env(safe-area-inset-left)]',
      )}
      style={hasBackBar ? ({ '--hv-native-app-bar': '3rem' } as CSSProperties) : undefined}
    >
      {hasBackBar && <NativeBackBar />}
      {isFullScreen ? children : <div className="px-2 md:px-0">{children}</div>}
    </div>
  )
}
