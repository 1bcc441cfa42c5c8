/*
 * Shows why somebody was not let in, after finding out where needed whether the webinar sends
 * registration mails. The kinds whose text promises a mail ask the public webinar endpoint first
 * and show a loader meanwhile. The other kinds take the setting as "on" and make no request.
 */
import { useQuery } from '@tanstack/react-query'
import { useId } from 'react'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { useTranslation } from '@/lib/language/translate'
import { formatOnOffUnknown, registrationEmailsEnabled } from '@/public/model/page/registrationEmails'
import {
  RegistrationStatePage,
  type RegistrationStatePageProps,
} from '@/public/register/RegistrationStatePage'

/** These promise a mail, which the host may have switched off. */
const EMAIL_SETTING_KINDS = [
  'registration-pending',
  'registration-waitlisted',
  'registration-required',
  'link-invalid',
]

/** Says why somebody was not let in. */
export function ExitRefusalScreen({
  webinarLookupId,
  ...props
}: RegistrationStatePageProps & { webinarLookupId: string }) {
  const t = useTranslation()
  // Part of the query key, so that two mounted screens don't share one cached answer.
  const mount = useId()
  const dependsOnMail = EMAIL_SETTING_KINDS.includes(props.kind)
  const { data: webinar, isLoading } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['exit-webinar-emails', webinarLookupId, mount],
    queryFn: ({ signal }) => webinarsApi.getPublic(webinarLookupId, { signal, stateOnly: true }),
    enabled: dependsOnMail && webinarLookupId !== '',
  })
  if (isLoading) return <LoaderScene variant="screen" brand="neutral" label={t('Loading...')} />
  // The webinar is undefined after a failed request, so the helper has to cope with a missing one.
  const emailSetting = dependsOnMail ? formatOnOffUnknown(registrationEmailsEnabled(webinar)) : 'on'
  return <RegistrationStatePage {...props} emailSetting={emailSetting} />
}
