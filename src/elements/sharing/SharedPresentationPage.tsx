import { useQuery } from '@tanstack/react-query'
import { Eye, Lock } from 'lucide-react'
import { useState, type FormEvent, type ReactNode } from 'react'
import { useParams } from 'react-router'
import { describeFailure, useAction } from '@/components/actions/useAction'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Input } from '@/components/ui/Input'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { Spinner } from '@/components/ui/Spinner'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { requestJson, type JsonRequest } from '@/lib/api/requestJson'
import { text, useTranslation } from '@/lib/language/translate'
import { getAnalyticsSessionId } from '@/lib/platform/analyticsSession'
import { presentationFileUrl } from './shareRules'
import { TestPresentationViewer } from './TestPresentationViewer'

interface SharedPresentationReply {
  share?: { name?: string }
  presentation?: object
  requires_password?: boolean
}

const ask = (code: string, path = '', request: JsonRequest = {}) =>
  requestJson<SharedPresentationReply>(`/shared-presentations/${encodeURIComponent(code)}${path}`, {
    ...request,
    token: null,
    credentials: 'omit',
    fallbackText: text('Unable to open shared presentation'),
  })

const askForAccess = (code: string, password: string) =>
  ask(code, '/access', { method: 'POST', body: { password, viewerId: getAnalyticsSessionId() } })

const Centered = ({ children }: { children: ReactNode }) => (
  <div className="grid min-h-dvh place-items-center bg-radial from-primary/12 to-background to-70% p-4">
    {children}
  </div>
)

const Notice = (props: { title: string; message: string; severity?: 'error' }) => (
  <Centered>
    <NoticePanel headingTag="h1" {...props} />
  </Centered>
)

function PasswordCard({ name, onOpen }: { name: string; onOpen: (password: string) => Promise<void> }) {
  const t = useTranslation()
  const [password, setPassword] = useState('')
  const { run, isBusy, error, clearError } = useAction(onOpen, { showsErrorInPlace: true })
  const submit = (event: FormEvent) => {
    event.preventDefault()
    void run(password)
  }
  return (
    <Centered>
      <form
        className="flex w-full max-w-sm flex-col gap-3 rounded-2xl border bg-card p-7 text-center shadow-float"
        onSubmit={submit}
      >
        <span className="mx-auto grid size-14 place-items-center rounded-2xl bg-brand-gradient text-white">
          <Lock aria-hidden className="size-6" />
        </span>
        <h1 className="mt-1 text-2xl font-semibold">{t('Password Protected')}</h1>
        <p className="mb-2 text-sm text-muted-foreground wrap-anywhere">{`${t('Enter the password to view')} "${name}"`}</p>
        <Input
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- the card has one field
          autoFocus
          type="password"
          autoComplete="off"
          className="h-11"
          aria-label={t('Password')}
          aria-invalid={!!error}
          placeholder={t('Enter password')}
          value={password}
          onChange={({ target }) => {
            setPassword(target.value)
            clearError()
          }}
        />
        {error && <ErrorText role="alert">{error}</ErrorText>}
        <Button type="submit" size="lg" disabled={!password || isBusy}>
          {isBusy ? <Spinner /> : <Eye aria-hidden />}
          {isBusy ? t('Opening...') : t('View Presentation')}
        </Button>
      </form>
    </Centered>
  )
}

function SharedDeck({ code }: { code: string }) {
  const t = useTranslation()
  const share = useQuery({ ...ASKED_ONCE, queryKey: ['sharedPresentation', code], queryFn: () => ask(code) })
  const needsPassword = !!share.data?.requires_password
  // An access can count as a view, so it is asked for once.
  const access = useQuery({
    ...ASKED_ONCE,
    queryKey: ['sharedPresentation', code, 'access'],
    queryFn: () => askForAccess(code, ''),
    enabled: share.isSuccess && !needsPassword,
  })
  const [unlocked, setUnlocked] = useState<SharedPresentationReply>()
  const granted = unlocked ?? access.data

  if (share.error)
    return <Notice severity="error" title={t('Unable to Load')} message={describeFailure(t, share.error)} />
  if (access.error) return <Notice title={t('Unable to Open')} message={describeFailure(t, access.error)} />
  if (!granted && needsPassword) {
    const name = share.data?.share?.name || t('Presentation')
    return <PasswordCard name={name} onOpen={(password) => askForAccess(code, password).then(setUnlocked)} />
  }
  if (!granted) return <LoaderScene variant="screen" label={t('Loading presentation...')} />
  if (!presentationFileUrl(granted.presentation)) {
    const message = t('This share link exists, but the presentation file is not available yet.')
    return <Notice title={t('Presentation Unavailable')} message={message} />
  }
  return (
    <TestPresentationViewer presentation={granted.presentation} onClose={() => window.location.assign('/')} />
  )
}

/** The public page behind a presentation's link. */
export default function SharedPresentationPage() {
  const t = useTranslation()
  const { shareCode } = useParams()
  if (!shareCode)
    return <Notice severity="error" title={t('Unable to Load')} message={t('Invalid share link')} />
  return <SharedDeck key={shareCode} code={shareCode} />
}
