import { Link2Off, MailOpen } from 'lucide-react'
import { useLayoutEffect } from 'react'
import { useParams } from 'react-router'
import { LocaleScope, useUiLocale } from '@/lib/language/LocaleScope'
import { useTranslation } from '@/lib/language/translate'
import { createContractRecipientApi } from '../core/api/createContractRecipientApi'
import { RecipientPage } from './page/RecipientPage'
import { CardText, MessageCard, SigningShell } from './page/SigningShell'

declare global {
  interface Window {
    /** Left by the boot script, which has taken the link out of the address. It answers once. */
    __takeContractSignerLink?: () => { copyId: string; token: string; valid: boolean; reopen?: true }
  }
}

const link = window.__takeContractSignerLink?.()
const setup = link?.valid
  ? { api: createContractRecipientApi(), copyId: link.copyId, token: link.token }
  : null

function SigningLinkReopenNotice() {
  const t = useTranslation()
  return (
    <MessageCard icon={MailOpen} title={t('Open your invitation email to come back')}>
      <CardText>
        {t(
          "For your security, this page never keeps your private signing link, so a reload can't reopen it. To get back to this contract, open the link in your invitation email again. If you have more than one, use the newest.",
        )}
      </CardText>
    </MessageCard>
  )
}

function LinkedPage() {
  const t = useTranslation()
  const locale = useUiLocale()
  const { copyId } = useParams()
  useLayoutEffect(() => {
    document.title = t('Contract signing')
    document.documentElement.lang = locale
    // Light, because the background shows when a phone pulls the page past its edge.
    document.documentElement.classList.remove('dark')
    // Otherwise a phone reloads the page when it is pulled down, and the link is lost.
    document.documentElement.classList.add('overscroll-none')
  }, [t, locale])

  if (setup && setup.copyId === copyId) return <RecipientPage setup={setup} />
  return (
    <SigningShell>
      {link?.reopen && link.copyId === copyId ? (
        <SigningLinkReopenNotice />
      ) : (
        <MessageCard takesFocus icon={Link2Off} title={t('This signing link is unavailable.')} />
      )}
    </SigningShell>
  )
}

/** The whole document behind the link of an invitation, and behind every other address under it. */
export default function RecipientSigningRoute() {
  return (
    <LocaleScope>
      <div className="h-dvh">
        <LinkedPage />
      </div>
    </LocaleScope>
  )
}
