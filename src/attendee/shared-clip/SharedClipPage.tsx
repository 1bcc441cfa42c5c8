/*
 * Takes a visitor from a share link to the clip behind it. One query asks for the link's gates;
 * without gates a second query opens the clip, otherwise a form does so with what the visitor
 * types. Both ways end in the same `OpenedClip`, which goes to the player, or to a notice while
 * the clip has no file. A failure of either query replaces the loader with a notice, while a
 * failed form submission is left to the form's own action.
 */
import { useQuery } from '@tanstack/react-query'
import { Lock, Mail } from 'lucide-react'
import { useState } from 'react'
import { useLocation } from 'react-router'
import { describeFailure, useAction } from '@/components/actions/useAction'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { Input } from '@/components/ui/Input'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { useTranslation } from '@/lib/language/translate'
import { fetchGates, type Gates, type OpenedClip, openSharedClip } from './sharedClip'
import { SharedClipPlayer } from './SharedClipPlayer'

function AccessForm({
  token,
  gates,
  onOpened,
}: {
  token: string
  gates: Gates
  onOpened: (clip: OpenedClip) => void
}) {
  const t = useTranslation()
  // Both values are sent on submit, also the one whose field is not shown. `openSharedClip` keeps
  // them in its result, so the player can later renew the address without this form.
  const [typed, setTyped] = useState({ password: '', email: '' })
  const open = useAction(openSharedClip, { failed: t('Unable to open shared clip'), onDone: onOpened })
  const Icon = gates.needsPassword ? Lock : Mail
  // `name` serves both as the key in `typed` and as the input's type, so a new gate needs a key
  // that is also a valid input type.
  const field = (name: keyof typeof typed, placeholder: string) => (
    <Input
      type={name}
      className="h-11"
      autoComplete={name === 'email' ? 'email' : 'off'}
      aria-label={placeholder}
      placeholder={placeholder}
      value={typed[name]}
      onChange={({ target }) => setTyped({ ...typed, [name]: target.value })}
    />
  )
  return (
    <Card className="w-full max-w-sm rounded-2xl p-6 text-center shadow-float sm:p-8">
      <span className="mx-auto grid size-12 place-items-center rounded-2xl bg-primary/15 text-highlight">
        <Icon aria-hidden className="size-5.5" />
      </span>
      <h1 className="mt-4 text-2xl font-semibold tracking-tight">{t('Access Required')}</h1>
      <p className="mt-1 text-sm text-muted-foreground">
        {gates.needsPassword ? t('This clip is password protected') : t('Enter your email to view this clip')}
      </p>
      <form
        noValidate
        className="mt-6 flex flex-col gap-3"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page, losing the
          // typed values.
          event.preventDefault()
          void open.run(token, typed)
        }}
      >
        {gates.needsEmail && field('email', t('Your email...'))}
        {gates.needsPassword && field('password', t('Enter password...'))}
        <Button type="submit" size="lg" disabled={open.isBusy}>
          {open.isBusy ? t('Opening...') : t('View Clip')}
        </Button>
      </form>
    </Card>
  )
}

function SharedClipScreen({ token }: { token: string }) {
  const t = useTranslation()
  // `data` has three meanings here: undefined while there is no answer, null for a link without
  // gates, and a `Gates` object where the form is needed. The strict test for null below keeps the
  // clip from being opened before the gates are known.
  const link = useQuery({
    ...ASKED_ONCE,
    queryKey: ['shared-clip', token],
    queryFn: ({ signal }) => fetchGates(token, signal),
  })
  // Opening it counts as a view, so it is done once.
  const access = useQuery({
    ...ASKED_ONCE,
    queryKey: ['shared-clip', token, 'access'],
    queryFn: () => openSharedClip(token),
    enabled: link.data === null,
  })
  // Filled by the form. It wins over the query's clip, though for one link just one of them is
  // expected: with gates the second query stays disabled.
  const [unlocked, setUnlocked] = useState<OpenedClip>()
  const clip = unlocked ?? access.data
  const error = link.error ?? access.error

  // The loader also covers the time between the two queries, when the gates are known to be null
  // but the clip has not arrived.
  if (!clip && !error && !link.data) return <LoaderScene variant="screen" />
  return (
    <main className="flex min-h-dvh items-center justify-center bg-radial-[ellipse_90%_62%_at_50%_0] from-primary/16 to-transparent to-70% px-4 py-8">
      {error && (
        <NoticePanel
          headingTag="h1"
          severity={link.error ? 'error' : 'warning'}
          title={link.error ? t('Unable to Load') : t('Unable to Open Clip')}
          message={describeFailure(t, error, t('Unable to open shared clip'))}
        />
      )}
      {!clip && link.data && <AccessForm token={token} gates={link.data} onOpened={setUnlocked} />}
      {clip?.fileUrl && <SharedClipPlayer token={token} clip={clip} />}
      {clip && !clip.fileUrl && (
        <NoticePanel
          headingTag="h1"
          title={t('Clip Media Unavailable')}
          message={t('This share link exists, but the clip media is not available yet.')}
        />
      )}
    </main>
  )
}

/** The page behind a clip's share link. It needs no sign-in: the server keeps every rule of the link. */
export default function SharedClipPage() {
  // `/shared/clip/abc` gives `abc`. The token is also the key below, so a move to another link
  // mounts a new screen and an unlocked clip can't show under the wrong token.
  const token = useLocation().pathname.split('/').at(-1) ?? ''
  return <SharedClipScreen key={token} token={token} />
}
