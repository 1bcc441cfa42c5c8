/*
 * Shows the text message opt-in on permitted hosts and the not-found page elsewhere. The host is
 * checked at render, and that one result decides the tab title, the meta description and the
 * content together. While the opt-in is shown, its own description replaces the document's, and
 * the effect's cleanup puts the former one back.
 */
import { useEffect } from 'react'
import { isLoopbackHost } from '@protocol/loopback'
import { AppLogo } from '@/components/branding/AppLogo'
import { PageNotFound } from '@/components/chrome/PageNotFound'
import { useTabTitle } from '@/lib/branding/useTabTitle'
import { isStagingWebHost } from '@/lib/settings/appParams'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import { readHostList } from '@/lib/settings/hostLists'
import { FloatingTextBubble } from './decorations'
import { TextUpdatesSignupCard } from './TextUpdatesSignupCard'
import './textUpdates.css'

/** The consent names Halvo, so the page must not appear on an agency's domain or in a preview. */
const isTextUpdatesHost = (host: string): boolean =>
  host === readHostList(BUILD_ENV.PRODUCTION_WEB_HOSTS)[0] || isLoopbackHost(host) || isStagingWebHost(host)

const DESCRIPTION =
  'Get reminder texts from Halvo. Enter your mobile number to opt in. Message frequency varies. Reply STOP to opt out.'

/** Sets the page's description, and returns the function that restores what was there. */
function describePage(): () => void {
  // Keeps the old element itself and not just its content, so the same node returns later with all
  // its attributes.
  const before = document.querySelector('meta[name="description"]')
  const own = Object.assign(document.createElement('meta'), { name: 'description', content: DESCRIPTION })
  // Swapping in place leaves the head with one description; a second tag beside the first would
  // leave it open which one is used.
  if (before) before.replaceWith(own)
  else document.head.append(own)
  // Works on the nodes captured above, so it undoes just this change: the old tag returns to the
  // same spot, or, if there was none, the new one is removed.
  return () => (before ? own.replaceWith(before) : own.remove())
}

/**
 * Opens in a new tab, so a half-filled form isn't lost. The aria-label tells where the link leads,
 * which the bare name wouldn't.
 */
const TextUpdatesBrandHeader = () => (
  <a
    href={BUILD_ENV.MARKETING_SITE_URL}
    target="_blank"
    rel="noopener noreferrer"
    aria-label="Halvo home"
    className="texts-brand focus-ring flex items-center gap-3 self-center rounded-lg text-xl font-semibold"
  >
    <AppLogo size={44} alt="" />
    Halvo
  </a>
)

/** Where anybody opts in to reminder texts. It is English only, as the consent is. */
export default function TextUpdatesSignupPage() {
  // Lower-cased because the production host is compared exactly. Only the first entry of the host
  // list counts, so a second production host gets the not-found page unless it passes as loopback
  // or staging.
  const isShown = isTextUpdatesHost(location.hostname.toLowerCase())
  useTabTitle(isShown ? 'Text updates | Halvo' : 'Page not found | Halvo')
  // React needs the same hooks in each render, so the early return has to stay below them, and the
  // title and this effect test isShown themselves. The function that describePage returns becomes
  // the cleanup.
  useEffect(() => (isShown ? describePage() : undefined), [isShown])
  if (!isShown) return <PageNotFound />
  // Some glows are placed partly beyond the edges, and overflow-clip keeps them from making the
  // page scroll.
  return (
    <main
      lang="en"
      className="dark relative flex min-h-dvh flex-col items-center justify-center gap-6 overflow-clip bg-background px-4 py-20 text-foreground"
    >
      <div className="texts-glow -top-20 -left-20 text-purple-500" />
      <div className="texts-glow top-1/3 -right-32 text-pink-500" style={{ animationDuration: '11s' }} />
      <div className="texts-glow -bottom-32 left-1/4 text-cyan-400" style={{ animationDuration: '13s' }} />
      <FloatingTextBubble word="Ping!" delay={0} className="top-10 left-[8%] sm:top-1/4 sm:left-[18%]" />
      <FloatingTextBubble
        word="Hi!"
        delay={1.2}
        className="right-[8%] bottom-4 sm:right-[18%] sm:bottom-1/4"
      />
      <FloatingTextBubble word="Texts!" delay={2.4} className="top-[18%] right-[24%] max-sm:hidden" />
      <TextUpdatesSignupCard brandHeader={<TextUpdatesBrandHeader />} />
      <footer className="relative text-muted-foreground">
        Questions? Email{' '}
        <a className="focus-ring text-foreground underline" href={`mailto:${BUILD_ENV.SUPPORT_EMAIL}`}>
          {BUILD_ENV.SUPPORT_EMAIL}
        </a>
      </footer>
    </main>
  )
}
