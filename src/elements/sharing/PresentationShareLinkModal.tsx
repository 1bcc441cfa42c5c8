import { useQuery, useQueryClient } from '@tanstack/react-query'
import { format } from 'date-fns'
import { ExternalLink, Eye, EyeOff, Link2, Share2 } from 'lucide-react'
import { useState, type FormEvent } from 'react'
import { useAction } from '@/components/actions/useAction'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { DateTimeField } from '@/components/pickers/DateTimeField'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { Switch } from '@/components/ui/Switch'
import { apiClient } from '@/lib/api/apiClient'
import { text, useTranslation } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { formatDayTime } from '@/lib/time/formats'
import { serverNow } from '@/lib/time/serverNow'
import { toast } from '@/lib/toasts/toast'
import { SelectField } from '../editors/shared/controls'
import type { LibraryElement } from '../records/common/elementRecord'
import {
  generateShareCode,
  presentationFileUrl,
  presentationName,
  presentationRecordId,
  presentationShareBlockReason,
  presentationShareFileType,
  SHARE_EXPIRY_OPTIONS,
  shareExpiryDate,
  type ShareExpiry,
} from './shareRules'

interface SharedPresentation {
  id: string
  share_code: string
  has_password: boolean
  expires_at: string | null
  view_count: number
  /** The deck's pages have changed since. The link still shows the earlier ones. */
  is_outdated?: boolean
}

const client = () => apiClient.entities.SharedPresentation

const FAILURES = {
  create: {
    withReason: text('Share link could not be created: {error}'),
    bare: text('Share link could not be created. Please try again.'),
  },
  revoke: {
    withReason: text('Share link could not be revoked: {error}'),
    bare: text('Share link could not be revoked. Please try again.'),
  },
}

function Failure({ of, error }: { of: keyof typeof FAILURES; error: string }) {
  const t = useTranslation()
  const { withReason, bare } = FAILURES[of]
  return error && <Alert>{error === t(bare) ? error : t(withReason, { error })}</Alert>
}

function PasswordInput({ value, onChange }: { value: string; onChange: (password: string) => void }) {
  const t = useTranslation()
  const [isShown, setShown] = useState(false)
  return (
    <div className="flex gap-2">
      <Input
        type={isShown ? 'text' : 'password'}
        autoComplete="new-password"
        aria-label={t('Password')}
        placeholder={t('Enter password')}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
      <Button
        type="button"
        variant="outline"
        size="icon"
        aria-label={isShown ? t('Hide password') : t('Show password')}
        onClick={() => setShown(!isShown)}
      >
        {isShown ? <EyeOff aria-hidden /> : <Eye aria-hidden />}
      </Button>
    </div>
  )
}

function NewLinkForm({
  disabled,
  onCreate,
}: {
  disabled: boolean
  onCreate: (lock: object) => Promise<void>
}) {
  const t = useTranslation()
  const [form, setForm] = useState({
    hasPassword: false,
    password: '',
    expiry: 'never' as ShareExpiry,
    moment: '',
  })
  const [earliest] = useState(() => format(serverNow(), "yyyy-MM-dd'T'HH:mm"))
  const { hasPassword, password, expiry, moment } = form
  const create = useAction(onCreate, { showsErrorInPlace: true, failed: t(FAILURES.create.bare) })
  const lacksPassword = hasPassword && !password
  const lacksDate = expiry !== 'never' && !shareExpiryDate(expiry, moment)
  const isComplete = !lacksPassword && !lacksDate
  const submit = (event: FormEvent) => {
    event.preventDefault()
    void create.run({
      has_password: hasPassword,
      password: hasPassword ? password : '',
      expires_at: shareExpiryDate(expiry, moment)?.toISOString() ?? null,
      never_expires: expiry === 'never',
    })
  }
  return (
    <form className="flex flex-col gap-4" onSubmit={submit}>
      <Failure of="create" error={create.error} />
      <div className="flex flex-col gap-3 rounded-xl border p-3.5">
        <label className="flex items-center justify-between text-sm font-medium">
          {t('Password Protection')}
          <Switch checked={hasPassword} onCheckedChange={(isOn) => setForm({ ...form, hasPassword: isOn })} />
        </label>
        {hasPassword && (
          <PasswordInput value={password} onChange={(typed) => setForm({ ...form, password: typed })} />
        )}
      </div>
      <SelectField
        label={t('Link Expiration')}
        value={expiry}
        options={SHARE_EXPIRY_OPTIONS.map(({ value, label }) => ({ value, label: t(label) }))}
        onChange={(choice) => setForm({ ...form, expiry: choice })}
      />
      {expiry === 'custom' && (
        <DateTimeField
          aria-label={t('Custom date')}
          min={earliest}
          value={moment}
          onChange={(chosen) => setForm({ ...form, moment: chosen })}
        />
      )}
      <Button type="submit" size="lg" disabled={disabled || !isComplete || create.isBusy}>
        {create.isBusy ? <Spinner /> : <Link2 aria-hidden />}
        {create.isBusy ? t('Creating...') : t('Generate Shareable Link')}
      </Button>
    </form>
  )
}

function LinkDetails({ share, onRevoke }: { share: SharedPresentation; onRevoke: () => Promise<void> }) {
  const t = useTranslation()
  const revoke = useAction(onRevoke, { showsErrorInPlace: true, failed: t(FAILURES.revoke.bare) })
  const [now] = useState(serverNow)
  const link = toPublicAppUrl(`/shared/${share.share_code}`)
  const expiry = share.expires_at ? new Date(share.expires_at) : null
  const facts = [
    [t('Password protected'), share.has_password ? t('Yes') : t('No')],
    [
      expiry && expiry.getTime() <= now ? t('Expired') : t('Expires'),
      expiry ? formatDayTime(expiry) : t('Never'),
    ],
    [t('Views'), share.view_count],
  ]
  return (
    <>
      <Failure of="revoke" error={revoke.error} />
      {share.is_outdated && (
        <Alert severity="warning">
          {t(
            'This link still shows the earlier file. Revoke it and make a new one to share the current one.',
          )}
        </Alert>
      )}
      <Field label={t('Shareable Link')}>
        {(field) => (
          <div className="flex gap-2">
            <Input
              {...field}
              readOnly
              value={link}
              className="font-mono"
              onFocus={({ target }) => target.select()}
            />
            <CopyButton
              size="icon"
              value={link}
              onOutcome={(isCopied) =>
                isCopied || toast.error(t('Could not copy the link. Try selecting it manually.'))
              }
            />
          </div>
        )}
      </Field>
      <dl className="divide-y rounded-xl border text-sm">
        {facts.map(([name, value]) => (
          <div key={name} className="flex justify-between px-3.5 py-2.5">
            <dt className="text-muted-foreground">{name}</dt>
            <dd className="font-medium tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      <div className="grid grid-cols-2 gap-2">
        <Button asChild variant="outline">
          <a href={link} target="_blank" rel="noreferrer">
            <ExternalLink aria-hidden />
            {t('Preview')}
          </a>
        </Button>
        <Button
          variant="outline"
          className="text-destructive"
          disabled={revoke.isBusy}
          onClick={() => void revoke.run()}
        >
          {revoke.isBusy ? t('Revoking...') : t('Revoke Link')}
        </Button>
      </div>
    </>
  )
}

/** Makes, shows and revokes the public link of a presentation. It is open while it is mounted. */
export default function PresentationShareLinkModal({
  element,
  onClose,
}: {
  element: LibraryElement
  onClose: () => void
}) {
  const t = useTranslation()
  const cache = useQueryClient()
  const id = presentationRecordId(element)
  const name = presentationName(element) || t('Presentation')
  const fileUrl = presentationFileUrl(element)
  const fileType = presentationShareFileType(element, fileUrl)
  const blockReason = presentationShareBlockReason(element, fileUrl, fileType)
  const queryKey = ['presentationShare', id]
  const { data: share, isLoading } = useQuery({
    queryKey,
    queryFn: async () =>
      (await client().filter<SharedPresentation>({ presentation_id: id, is_active: true }))[0] ?? null,
    enabled: !blockReason,
    gcTime: 0,
    staleTime: 0,
    retry: false,
  })

  async function create(lock: object): Promise<void> {
    const deck = { presentation_id: id, file_url: fileUrl, file_type: fileType, name }
    const fields = { ...deck, ...lock, share_code: generateShareCode(), view_count: 0, is_active: true }
    try {
      cache.setQueryData(queryKey, await client().create(fields))
    } catch (failure) {
      // The link may be there, and only the answer lost: a second one would outlive its revocation.
      void cache.invalidateQueries({ queryKey })
      throw failure
    }
  }

  async function revoke(shareId: string): Promise<void> {
    await client().update(shareId, { is_active: false })
    cache.setQueryData(queryKey, null)
    // A colleague may have made a second link. It still works, so it must show here.
    void cache.invalidateQueries({ queryKey })
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="max-w-md" overlayClassName="backdrop-blur-sm">
        <div className="flex items-center gap-3 pr-8">
          <span className="grid size-10 shrink-0 place-items-center rounded-xl bg-primary/15 text-highlight">
            <Share2 aria-hidden className="size-5" />
          </span>
          <div className="min-w-0">
            <DialogTitle>{t('Share Presentation')}</DialogTitle>
            <DialogDescription className="truncate">{name}</DialogDescription>
          </div>
        </div>
        {blockReason && <Alert severity="warning">{t(blockReason)}</Alert>}
        {share ? (
          <LinkDetails share={share} onRevoke={() => revoke(share.id)} />
        ) : (
          <NewLinkForm disabled={!!blockReason || isLoading} onCreate={create} />
        )}
      </DialogContent>
    </Dialog>
  )
}
