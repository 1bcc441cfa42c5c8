/*
 * Lets somebody make or edit one brand kit. The route decides how it starts: with an id the kit is
 * looked up in the fetched list, without one the form begins from a generated draft or from
 * defaults. Either way a starting record goes to one editor component, which owns the form state,
 * the check and the save, and passes the kit down to the tabs and the preview. A save keeps a
 * fixed order: send, mark what was sent as saved, read the list again, and leave the page if the
 * kit was created.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { ArrowLeft, Frame, Image, Layers, Palette, Type } from 'lucide-react'
import { useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { Link, useNavigate, useParams, useSearchParams } from 'react-router'
import type { AnyRecord } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { Skeleton } from '@/components/ui/Skeleton'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { ACCOUNT_QUERY } from '@/console/data/account'
import { RunningUploads } from '@/elements/editors/shared/files/useFileUpload'
import { useBrandKits } from '@/elements/editors/wizard/useBrandKits'
import { apiClient } from '@/lib/api/apiClient'
import { useLastAnswer } from '@/lib/api/useLastAnswer'
import { layEditsOver } from '@/lib/forms/layEditsOver'
import { text, useTranslation } from '@/lib/language/translate'
import { useGoogleFonts } from '@/lib/look/webFonts'
import { readStoredRecord, removeStorageItem } from '@/lib/platform/storage'
import { useAuth } from '@/lib/session/AuthProvider'
import { BRAND_KIT_DEFAULTS, getBrandKitId } from '@/stage/rules/branding/brandKit'
import { BRAND_KITS_PATH, editableKit, GENERATED_DRAFT_KEY } from '../kitRecords'
import { checkBrandKit, payloadOf, previewIdentity } from './kitRules'
import { OverlaysPreview } from './OverlaysPreview'
import { OverlaysTab } from './OverlaysTab'
import { ColorsPreview, FontsPreview, FramesPreview, LogosPreview } from './previews'
import { ColorsTab, FontsTab, FramesTab, LogosTab } from './tabs'
import { type KitForm, useKitForm } from './useKitForm'

/**
 * Ties each tab of controls to the preview shown beside it, so one id switches both. The order
 * here is the order on screen, and the first entry is also the fallback.
 */
const BRAND_KIT_EDITOR_TABS = [
  { id: 'colors', label: text('Colors'), Icon: Palette, Tab: ColorsTab, Preview: ColorsPreview },
  { id: 'fonts', label: text('Fonts'), Icon: Type, Tab: FontsTab, Preview: FontsPreview },
  { id: 'logos', label: text('Logos'), Icon: Image, Tab: LogosTab, Preview: LogosPreview },
  { id: 'frames', label: text('Frames'), Icon: Frame, Tab: FramesTab, Preview: FramesPreview },
  { id: 'overlays', label: text('Overlays'), Icon: Layers, Tab: OverlaysTab, Preview: OverlaysPreview },
] as const

const CARD = 'flex min-w-0 flex-col gap-4 rounded-xl border bg-card p-4 sm:p-6'

function Workbench({ kit, setValue }: KitForm) {
  const t = useTranslation()
  // Works on whatever is known so far: while the account is loading its data is undefined, and
  // translated placeholders stand in for names that cannot be found.
  const identity = previewIdentity(t, useAuth().user, useQuery(ACCOUNT_QUERY).data)
  const [tabId, setTabId] = useState('colors')
  // Holds the id of the overlay under the pointer in the preview, or an empty string. It lives
  // here because the preview sets it and the tab beside it reads it.
  const [hoveredOverlay, setHoveredOverlay] = useState('')
  // The tab state is a plain string, so the lookup could find nothing as far as the types know.
  // The fallback keeps Preview defined.
  const { Preview } = BRAND_KIT_EDITOR_TABS.find(({ id }) => id === tabId) ?? BRAND_KIT_EDITOR_TABS[0]
  // A blank name yields no nameFault, so an untouched new form shows no error under the field. The
  // blocker in the header still asks for a name and keeps Save disabled.
  const { nameFault, descriptionFault } = checkBrandKit(kit)
  useGoogleFonts(Object.values(kit.fonts))
  return (
    <main className="mx-auto grid w-full max-w-page items-start gap-6 p-4 sm:p-8 lg:grid-cols-[minmax(0,1fr)_28rem]">
      <div className="flex min-w-0 flex-col gap-6">
        <section className={CARD}>
          <TextField
            // oxlint-disable-next-line jsx-a11y/no-autofocus -- The page is this one form.
            autoFocus
            label={t('Name')}
            value={kit.name}
            error={nameFault && t(nameFault)}
            onChange={(name) => setValue('name', name)}
          />
          <TextAreaField
            rows={2}
            label={t('Description')}
            value={kit.description}
            error={descriptionFault && t(descriptionFault)}
            onChange={(description) => setValue('description', description)}
          />
        </section>
        <Tabs value={tabId} onValueChange={setTabId} className={CARD}>
          <TabsList className="max-w-full justify-start overflow-x-auto">
            {BRAND_KIT_EDITOR_TABS.map(({ id, label, Icon }) => (
              <TabsTrigger key={id} value={id}>
                <Icon aria-hidden className="max-sm:hidden" />
                {t(label)}
              </TabsTrigger>
            ))}
          </TabsList>
          {/* Hidden tabs stay mounted: unmounting one would cancel a logo's upload. */}
          {BRAND_KIT_EDITOR_TABS.map(({ id, Tab }) => (
            <TabsContent key={id} value={id} forceMount hidden={id !== tabId}>
              <Tab {...{ kit, setValue, hoveredOverlay }} />
            </TabsContent>
          ))}
        </Tabs>
      </div>
      <aside data-own-colors aria-label={t('Live Preview')} className={`${CARD} lg:sticky lg:top-24`}>
        <h2 className="text-sm font-semibold">{t('Live Preview')}</h2>
        <Preview kit={payloadOf(kit)} identity={identity} onOverlayHover={setHoveredOverlay} />
      </aside>
    </main>
  )
}

/**
 * Without an id the kit is new and a save creates it. The form is told this through editedId and
 * not through id, so a kit deleted during editing does not turn its open form into that of a new
 * kit.
 */
function KitEditor({ id: editedId, stored }: { id?: string; stored: AnyRecord }) {
  const t = useTranslation()
  const navigate = useNavigate()
  const cache = useQueryClient()
  const { deletedId, find } = useDeletedRecord()
  // Once the edited kit is known to be deleted, id becomes undefined. From then on a save creates
  // the kit again instead of updating a record that is gone, and returns to the list as it does
  // for a new kit.
  const id = editedId === deletedId ? undefined : editedId
  const { kit, saved, setValue, isChanged: isUnsaved, markSaved } = useKitForm(stored, !editedId)
  const { blocker } = checkBrandKit(kit)
  // Reported by the upload fields inside the workbench. Save stays disabled while this is above
  // zero, so a kit is not sent while one of its files is still on the way.
  const [uploads, countUploads] = useState(0)

  const { BrandKit } = apiClient.entities
  const readAgain = () => cache.invalidateQueries({ queryKey: ['brandKits'] })
  // The headers are supplied by useSendOnce and must be passed on, or the request goes out without
  // what that hook adds.
  const create = useSendOnce(
    'brand-kit',
    (data: object, headers) => BrandKit.create(data, { headers }),
    readAgain,
  )
  // Reads the stored kit again just before writing. The merge gets three copies: the newest from
  // the server, the one in the form, and the last saved one, against which edits made here can be
  // told from changes made elsewhere. If no newest copy is found, the form's kit is sent whole.
  const change = async (kitId: string) => {
    const newest = await find(kitId, BrandKit.get(kitId))
    return BrandKit.update(kitId, payloadOf(newest ? layEditsOver(editableKit(newest), kit, saved) : kit))
  }
  // The closure keeps one kit from start to end, so what is sent is exactly what is marked as
  // saved. Anything typed while the request runs stays an unsaved change.
  const save = useAction(
    async () => {
      const answer = await (id ? change(id) : create(payloadOf(kit)))
      // A skipped request has stored nothing. Throwing ends the save here, before the form could
      // be marked as saved.
      if (answer.skipped) throw new Error()
      // The saved mark has to be applied before the next steps run. The refetch may bring a newer
      // stored copy, which the form takes only while nothing is unsaved, and leaving the page with
      // unsaved changes would prompt a question.
      flushSync(() => markSaved(kit))
      await readAgain()
    },
    {
      failed: t('Could not save the brand kit.'),
      // An existing kit stays open after a save. A created one leads back to the list, and
      // replacing the history entry keeps the Back button from returning to the form that made it.
      onDone: () => id ?? void navigate(BRAND_KITS_PATH, { replace: true }),
    },
  )

  // Saving outranks uploading in the status line, and both outrank the saved or unsaved state. A
  // blocker, when there is one, is shown in place of them all. A new kit with no changes has no id
  // and therefore no status text.
  const busy = (save.isBusy && t('Saving...')) || (uploads > 0 && t('Uploading…'))
  const status = busy || (isUnsaved ? t('Unsaved changes') : id && t('Saved'))
  return (
    <div className="min-h-dvh bg-background">
      <header className="sticky top-0 z-10 border-b bg-background/90 pt-[env(safe-area-inset-top)] backdrop-blur">
        <div className="mx-auto flex h-16 max-w-page items-center gap-3 px-2 pr-4 sm:px-8">
          <Button
            variant="ghost"
            size="icon"
            aria-label={t('Back to brand kits')}
            onClick={() => void navigate(BRAND_KITS_PATH)}
          >
            <ArrowLeft aria-hidden />
          </Button>
          <div className="min-w-0 flex-1">
            <h1 className="truncate font-semibold tracking-tight">{kit.name || t('Untitled Brand Kit')}</h1>
            <p role="status" className="text-xs text-muted-foreground">
              {blocker ? t(blocker) : status}
            </p>
          </div>
          <Button
            disabled={!!blocker || !isUnsaved || uploads > 0 || save.isBusy}
            onClick={() => void save.run()}
          >
            {t('Save')}
          </Button>
        </div>
      </header>
      <RunningUploads value={countUploads}>
        <Workbench kit={kit} setValue={setValue} />
      </RunningUploads>
    </div>
  )
}

function NewKit() {
  const [query] = useSearchParams()
  // Runs once, on the first render, before the effect below removes the draft, and the state keeps
  // the result for later renders. The stored draft counts only when the address has source=ai,
  // otherwise the spread adds nothing. The flags come last, so the defaults replace any that the
  // draft carries.
  const [draft] = useState(() => ({
    ...(query.get('source') === 'ai' && readStoredRecord('sessionStorage', GENERATED_DRAFT_KEY)),
    system_color_auto_flags: BRAND_KIT_DEFAULTS.system_color_auto_flags,
  }))
  // The draft serves one visit. After a reload the form starts from the defaults.
  useEffect(() => removeStorageItem('sessionStorage', GENERATED_DRAFT_KEY), [])
  return <KitEditor stored={draft} />
}

function StoredKit({ id }: { id: string }) {
  const t = useTranslation()
  // The order of the checks below matters. A kit already at hand wins, so a refetch never swaps an
  // open form for the skeleton. Only when fetching has ended without a kit does the page say
  // whether loading failed or the kit does not exist.
  const { data: kits, isFetching, isError, refetch } = useBrandKits()
  // It stays for whoever edits it, though a colleague has deleted it.
  const stored = useLastAnswer(
    kits?.find((kit) => getBrandKitId(kit) === id),
    id,
  )
  // The key gives each kit its own editor state. Without it, moving from one kit's address to
  // another's would carry the form along.
  if (stored) return <KitEditor key={id} id={id} stored={stored} />
  if (isFetching) return <Skeleton className="mx-auto mt-24 h-96 max-w-page rounded-xl" />
  return (
    <NoticePanel
      headingTag="h1"
      className="min-h-dvh justify-center"
      title={isError ? t('Could not load your brand kits.') : t('This brand kit does not exist.')}
    >
      {isError && <Button onClick={() => void refetch()}>{t('Try again')}</Button>}
      <Button asChild variant="outline">
        <Link to={BRAND_KITS_PATH}>{t('Back to brand kits')}</Link>
      </Button>
    </NoticePanel>
  )
}

/** The page on which one brand kit is made or changed, beside a preview that follows every change. */
export default function BrandKitEditor() {
  const { id } = useParams()
  return id ? <StoredKit id={id} /> : <NewKit />
}
