/*
 * Shows a dialog with two tabs, one with a form for a new share link and one with the clip's
 * active links. The dialog owns the form state and the query, while the field components only read
 * the form and report changes. Submitting sends the form to createClipLink, then invalidates the
 * shared clips in the cache, which reloads the list for the second tab. The cards get the same
 * refresh function, so revoking or confirming a link updates the list in the same way.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Link2 } from 'lucide-react'
import { useState } from 'react'
import { describeFailure, useAction } from '@/components/actions/useAction'
import { DateTimeField } from '@/components/pickers/DateTimeField'
import { Button } from '@/components/ui/Button'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { EmptyState } from '@/components/ui/EmptyState'
import { ErrorText } from '@/components/ui/ErrorText'
import { Field } from '@/components/ui/Field'
import { Skeleton } from '@/components/ui/Skeleton'
import { SwitchRow } from '@/components/ui/SwitchRow'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { ClipDialog } from '../clipControls'
import type { RepurposedClip } from '../clipRecord'
import { ClipLinkCard } from './ClipLinkCard'
import {
  ACCESS_LEVEL_IDS,
  CLIP_ACCESS_LEVELS,
  createClipLink,
  type LinkForm,
  listClipLinks,
  NEW_LINK_FORM,
  SHARED_CLIPS_KEY,
} from './clipLinks'

/**
 * Built once when the module loads, so the texts go through t at render to follow the current
 * language. The const assertion keeps each name a literal type, which lets form[name] be read as a
 * boolean; a new entry must therefore name a boolean field of LinkForm.
 */
const SWITCHES = [
  { name: 'allowDownload', label: text('Allow Downloads'), hint: text('Let viewers download the clip') },
  {
    name: 'requireEmail',
    label: text('Require Email'),
    hint: text('Collect viewer emails before showing clip'),
  },
] as const

interface FormProps {
  form: LinkForm
  /**
   * Takes just the fields that differ. The dialog spreads them over the form of its current
   * render, so fields that change together belong in one call: of two calls in the same event, the
   * second would undo the first.
   */
  change: (changes: Partial<LinkForm>) => void
}

/**
 * One row per entry of SWITCHES, so a further yes or no option needs an entry there and a field in
 * LinkForm, but no new markup here.
 */
function LinkSwitches({ form, change }: FormProps) {
  const t = useTranslation()
  return (
    <div className="divide-y rounded-xl border">
      {SWITCHES.map(({ name, label, hint }) => (
        <SwitchRow
          key={name}
          className="px-3.5 py-3"
          label={t(label)}
          hint={t(hint)}
          checked={form[name]}
          onChange={(isOn) => change({ [name]: isOn })}
        />
      ))}
    </div>
  )
}

/**
 * The password field is shown for one level only, yet a typed password stays in the form when the
 * level changes, and is back when the user returns to it. createClipLink leaves it out for the
 * other levels. Expiry and view limit are kept as the typed text, where an empty string means no
 * limit.
 */
function LinkFields({ form, change }: FormProps) {
  const t = useTranslation()
  return (
    <>
      <ChoiceField
        label={t('Access Level')}
        help={
          form.level === 'private' &&
          t("Anyone with the link can watch after typing an email address, which isn't checked.")
        }
        value={form.level}
        choices={ACCESS_LEVEL_IDS.map((level) => [level, t(CLIP_ACCESS_LEVELS[level].choice)])}
        onChange={(level) => change({ level })}
      />
      {form.level === 'password_protected' && (
        <TextField
          label={t('Password')}
          type="password"
          autoComplete="new-password"
          placeholder={t('Enter password...')}
          value={form.password}
          onChange={(typed) => change({ password: typed })}
        />
      )}
      <Field label={t('Link Expiration (Optional)')}>
        {({ id }) => (
          <div className="flex gap-2">
            <DateTimeField
              id={id}
              className="min-w-0 flex-1"
              value={form.expiry}
              onChange={(expiry) => change({ expiry })}
            />
            {form.expiry && (
              <Button type="button" variant="ghost" onClick={() => change({ expiry: '' })}>
                {t('Clear')}
              </Button>
            )}
          </div>
        )}
      </Field>
      <TextField
        label={t('Max Views (Optional)')}
        help={t('Leave empty for unlimited views')}
        type="number"
        min={1}
        placeholder={t('Unlimited')}
        value={form.maxViews}
        onChange={(typed) => change({ maxViews: typed })}
      />
      <LinkSwitches form={form} change={change} />
    </>
  )
}

/** Makes public links to a clip, and lists those that are switched on. */
export function ClipShareDialog({ clip, onClose }: { clip: RepurposedClip; onClose: () => void }) {
  const t = useTranslation()
  const cache = useQueryClient()
  // Controlled here because a successful creation has to switch the tab from code.
  const [tab, setTab] = useState('create')
  // Kept in the dialog and not in the tab's content, so that what was typed survives a look at the
  // other tab. Nothing resets it after a link is made, so the next link starts from the same
  // settings; closing and reopening starts afresh.
  const [form, setForm] = useState(NEW_LINK_FORM)
  // Runs as soon as the dialog opens, whichever tab is shown, because the tab's label needs the
  // number of links. Until data arrives the label says 0. If a later reload fails, the earlier
  // data remains, and the error text then stands above the cards.
  const links = useQuery({
    queryKey: [...SHARED_CLIPS_KEY, clip.id],
    queryFn: () => listClipLinks(clip.id),
    staleTime: 0,
  })
  // Matches by prefix: ['sharedClips'] also covers ['sharedClips', clip.id], and the lists of
  // other clips with it. The returned promise settles when the refetch of the mounted list is
  // over.
  const refresh = () => cache.invalidateQueries({ queryKey: SHARED_CLIPS_KEY })
  // The refresh is part of the action, so the list has been asked for again before the action ends
  // and the tab changes. A form that createClipLink refuses rejects here, and the refresh is not
  // run.
  const create = useAction(() => createClipLink(clip.id, form).then(refresh), {
    done: t('Share link created!'),
    onDone: () => setTab('existing'),
  })
  return (
    <ClipDialog
      title={`${t('Share Clip:')} ${clip.title || t('Untitled Clip')}`}
      description={t('Each link has its own rules, and stops working as soon as you revoke it.')}
      className="max-w-xl"
      onClose={onClose}
    >
      <Tabs value={tab} onValueChange={setTab}>
        <TabsList className="flex *:flex-1">
          <TabsTrigger value="create">{t('Create Link')}</TabsTrigger>
          <TabsTrigger value="existing">
            {t('Existing Links ({count})', { count: links.data?.length ?? 0 })}
          </TabsTrigger>
        </TabsList>
        <TabsContent value="create" asChild>
          <form
            className="flex flex-col gap-4"
            onSubmit={(event) => {
              // Without this the browser would submit the form itself and load the page anew.
              event.preventDefault()
              void create.run()
            }}
          >
            <LinkFields form={form} change={(changes) => setForm({ ...form, ...changes })} />
            <Button type="submit" disabled={create.isBusy}>
              <Link2 aria-hidden />
              {t('Create Share Link')}
            </Button>
          </form>
        </TabsContent>
        <TabsContent value="existing" className="flex flex-col gap-3 empty:hidden">
          {links.isPending && <Skeleton className="h-40 rounded-xl" />}
          {links.isError && <ErrorText>{describeFailure(t, links.error)}</ErrorText>}
          {links.data?.length === 0 && <EmptyState icon={Link2} title={t('No active share links yet')} />}
          {links.data?.map((link) => (
            <ClipLinkCard key={link.id} link={link} clip={clip} onChanged={refresh} />
          ))}
        </TabsContent>
      </Tabs>
    </ClipDialog>
  )
}
