import { useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useLocation } from 'react-router'
import { NoticeScreen } from '@/components/chrome/NoticeScreen'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { buildSignInLink } from '@/lib/links/returnPath'

const SIGN_IN_PAGE = createPageUrl('Login')

/** Its link loads the page anew, because this page's memory still holds the signed-out state. */
export function SignedOutScreen() {
  const t = useTranslation()
  const { pathname, search, hash } = useLocation()
  return (
    <NoticeScreen
      title={t("You're signed out")}
      message={t("When you sign in again, we'll bring you right back to this page.")}
    >
      <Button asChild size="lg">
        <a href={buildSignInLink(SIGN_IN_PAGE, { returnTo: pathname + search + hash })}>{t('Sign in')}</a>
      </Button>
    </NoticeScreen>
  )
}

/** In English only: it may show before any language is known. */
export function SessionEndedScreen({ onSignIn }: { onSignIn: () => void }) {
  return (
    <div lang="en">
      <NoticeScreen title="Your session has ended.">
        <Button size="lg" onClick={onSignIn}>
          Back to sign in
        </Button>
      </NoticeScreen>
    </div>
  )
}

/** Events by which an editor's dialog under the cover would close or take the focus. */
const HEARD_BY_DIALOGS = ['keydown', 'pointerdown', 'focusin'] as const

const staysHere = () => Promise.resolve(false)

/**
 * Over a page on which somebody was writing when their session ended, or when somebody else signed
 * in beside it (`isTaken`). It goes once they have signed in again.
 */
export function SignInAgainCover({ isTaken }: { isTaken: boolean }) {
  const t = useTranslation()
  const title = isTaken ? t('Another account was signed in') : t('Your session has ended')
  const cover = useRef<HTMLDialogElement>(null)
  // Refuses a step back at once. Otherwise the editor would ask its question under the cover.
  useUnsavedWork(true, staysHere)
  useLayoutEffect(() => {
    const dialog = cover.current
    const life = new AbortController()
    const keep = (event: Event) => event.stopImmediatePropagation()
    for (const name of HEARD_BY_DIALOGS)
      window.addEventListener(name, keep, { capture: true, signal: life.signal })
    dialog?.showModal()
    return () => {
      // Gives the focus back to the field in which they were writing.
      dialog?.close()
      life.abort()
    }
  }, [])
  return createPortal(
    <dialog
      ref={cover}
      aria-label={title}
      className="pointer-events-auto fixed inset-0 size-full max-h-none max-w-none bg-background text-foreground"
      onCancel={(event) => event.preventDefault()}
      onClose={() => cover.current?.showModal()}
    >
      <NoticeScreen
        role="alert"
        title={title}
        message={
          isTaken
            ? t(
                'What was written with the earlier account is still here. Sign in with that account in a new tab, then come back to this one.',
              )
            : t(
                'What you were writing is still here. Sign in again in a new tab, then come back to this one.',
              )
        }
      >
        <Button asChild size="lg">
          <a href={SIGN_IN_PAGE} target="_blank" rel="noopener">
            {t('Sign in')}
          </a>
        </Button>
        {isTaken && (
          <Button size="lg" variant="ghost" onClick={() => window.location.reload()}>
            {t('Reload')}
          </Button>
        )}
      </NoticeScreen>
    </dialog>,
    document.body,
  )
}

interface SessionVerifyFailedScreenProps {
  onRetry: () => void
  onSignOut: () => void
}

export function SessionVerifyFailedScreen({ onRetry, onSignOut }: SessionVerifyFailedScreenProps) {
  const t = useTranslation()
  return (
    <NoticeScreen
      role="alert"
      title={t("Couldn't verify your session")}
      message={t('Your login is still saved. Please try again to open your dashboard.')}
    >
      <Button size="lg" onClick={onRetry}>
        {t('Try again')}
      </Button>
      <Button size="lg" variant="ghost" onClick={onSignOut}>
        {t('Sign out / use another account')}
      </Button>
    </NoticeScreen>
  )
}

/** In place of a page whose user is no longer the browser's. Only a full load leaves nothing of theirs behind. */
export function AccountChangedScreen() {
  const t = useTranslation()
  return (
    <NoticeScreen
      role="alert"
      title={t('Another account was signed in')}
      message={t('It was signed in on another page of this browser. Reload this page to go on.')}
    >
      <Button size="lg" onClick={() => window.location.reload()}>
        {t('Reload')}
      </Button>
    </NoticeScreen>
  )
}

export function RecoveryPageUnavailable() {
  const t = useTranslation()
  return (
    <NoticeScreen
      role="alert"
      title={t("This recovery page isn't available")}
      message={t('Open the recovery link in your email again, or return to sign in.')}
    >
      <Button asChild size="lg">
        <a href={SIGN_IN_PAGE}>{t('Back to sign in')}</a>
      </Button>
    </NoticeScreen>
  )
}
