/*
 * Shows the designer of a live element in a dialog with two steps, picking a template and editing
 * fields beside a preview. useDesigner owns the draft, the busy state, the errors and saving, and
 * its result is passed whole to header, body and footer; draft.step decides what each of them
 * shows. Attempts to close the dialog or switch to the classic editor go through leave, which can
 * ask first when something was typed. Saving takes its own path and ends by focusing the first
 * faulty field.
 */
import { ArrowLeft, X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogClose, DialogContent, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { useDialogOpenEffect } from '@/components/ui/useDialogOpenEffect'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { isLiveElementType, type LiveElementType } from '../../records/designed/liveElementCatalog'
import type { ElementDesignerProps } from '../router/ElementEditorProps'
import { useTypedWork } from '../shared/useTypedWork'
import { DesignerForm } from './form/DesignerForm'
import { DesignerPreview } from './preview/DesignerPreview'
import { DESIGNER_TYPE_INFO } from './rules/designerFields'
import { TemplateStep } from './TemplateStep'
import { useDesigner, type Designer } from './useDesigner'

/**
 * The height is 780px or the screen less 2rem, whichever is smaller: at a screen height of 700px
 * and a 16px rem it is 668px. The fixed height keeps the dialog from jumping between steps.
 */
const PANEL = 'flex h-[min(780px,100dvh-2rem)] max-w-6xl flex-col gap-0 overflow-clip p-0'
/**
 * Below the md width the panel fills the screen, and the safe-area paddings keep its header and
 * footer clear of notches and system bars.
 */
const PANEL_ON_PHONES = [
  'max-md:size-full max-md:max-h-none max-md:rounded-none max-md:border-0',
  'max-md:pt-[env(safe-area-inset-top)] max-md:pb-[env(safe-area-inset-bottom)]',
]

/**
 * The back arrow shows only while a new element is being edited; an element that already exists
 * has no way back to the templates. Going back patches just the step.
 */
function DesignerHeader({ designer: { type, draft, isEditing, isBusy, patch } }: { designer: Designer }) {
  const t = useTranslation()
  const { label, description } = DESIGNER_TYPE_INFO[type]
  const isPicking = draft.step === 'template'
  // An existing element is titled by its type. A new one takes its typed name, or the type's label
  // while the name is blank or only spaces.
  const editTitle = isEditing ? t('Edit element: {type}', { type: t(label) }) : draft.name.trim() || t(label)
  return (
    <header className="flex items-center gap-2 border-b py-3.5 pr-3 pl-5">
      {!isPicking && !isEditing && (
        <Button
          type="button"
          variant="ghost"
          size="icon"
          className="-ml-2"
          aria-label={t('Back to templates')}
          onClick={() => patch({ step: 'template' })}
        >
          <ArrowLeft aria-hidden />
        </Button>
      )}
      <div className="min-w-0 flex-1">
        <DialogTitle className="truncate text-base">
          {isPicking ? t('New element: {type}', { type: t(label) }) : editTitle}
        </DialogTitle>
        <DialogDescription className="text-xs">
          {isPicking ? t('Start with a template. You can change everything after.') : t(description)}
        </DialogDescription>
      </div>
      <DialogClose asChild>
        <Button type="button" variant="ghost" size="icon" aria-label={t('Close')} disabled={isBusy}>
          <X aria-hidden />
        </Button>
      </DialogClose>
    </header>
  )
}

/**
 * The preview comes first in the markup: phones show it above the form, and from the md width on
 * the reversed row puts it to the right. On phones both scroll together, on wider screens the form
 * scrolls by itself.
 */
function EditStep({ designer }: { designer: Designer }) {
  return (
    <div className="flex min-h-0 flex-1 max-md:flex-col max-md:overflow-y-auto md:flex-row-reverse">
      <div className="flex min-w-0 flex-col gap-3 bg-background p-4 max-md:h-[min(520px,60dvh)] max-md:shrink-0 max-md:border-b md:flex-1">
        <DesignerPreview type={designer.type} draft={designer.draft} />
      </div>
      <div className="relative shrink-0 md:w-95 md:overflow-y-auto md:border-r">
        <DesignerForm designer={designer} />
      </div>
    </div>
  )
}

/**
 * The save button exists only in the edit step. Cancel is a DialogClose, so it takes the same path
 * as the close button in the header.
 */
function DesignerFooter({
  designer,
  onSave,
  onUseClassic,
}: {
  designer: Designer
  onSave: () => void
  /**
   * The link to the classic editor appears only if this is given and the element is new.
   */
  onUseClassic?: () => void
}) {
  const t = useTranslation()
  // The alert needs both flags: hasErrors alone does not show it, so a fresh form can be
  // incomplete without a warning until showErrors is set.
  const { draft, isEditing, isBusy, hasErrors, showErrors } = designer
  return (
    <footer className="flex flex-wrap items-center justify-end gap-2 border-t px-5 py-3">
      {onUseClassic && !isEditing && (
        <Button
          type="button"
          variant="ghost"
          size="sm"
          className="mr-auto -ml-3 text-muted-foreground"
          disabled={isBusy}
          onClick={onUseClassic}
        >
          {t('Use the classic editor')}
        </Button>
      )}
      {draft.step === 'edit' && showErrors && hasErrors && (
        <p role="alert" className="mr-2 text-sm text-destructive max-md:order-first max-md:basis-full">
          {t('Fix the highlighted fields to save.')}
        </p>
      )}
      <div className="flex gap-2">
        <DialogClose asChild>
          <Button type="button" variant="outline" disabled={isBusy}>
            {t('Cancel')}
          </Button>
        </DialogClose>
        {draft.step === 'edit' && (
          <Button type="button" disabled={isBusy} aria-busy={isBusy} onClick={onSave}>
            {isBusy && <Spinner />}
            {isEditing ? t('Save changes') : t('Create element')}
          </Button>
        )}
      </div>
    </footer>
  )
}

function DesignerDialog(props: ElementDesignerProps & { type: LiveElementType }) {
  const designer = useDesigner(props.type, props)
  const { step } = designer.draft
  // One listener on the dialog's content is enough for noteInput, as input events bubble up from
  // the fields.
  const { leave, noteInput } = useTypedWork()
  const { onClose, onUseClassic } = props
  const panel = useRef<HTMLDivElement>(null)
  useDialogOpenEffect(true)
  // Changing the step removes the control that was clicked, and keyboard focus would be lost with
  // it. Moving focus to the panel keeps it inside the dialog.
  useEffect(() => panel.current?.focus(), [step])
  const save = async () => {
    await designer.save()
    // Waits a frame so that the fields marked invalid by the save attempt are rendered before the
    // search. With no such field, or with the dialog already gone, nothing happens.
    requestAnimationFrame(() => panel.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus())
  }
  // The dialog is held open, so it goes away only when the parent stops rendering it after
  // onClose. Escape, Cancel and the close button all end in onOpenChange, which does nothing while
  // a save is busy.
  return (
    <Dialog open onOpenChange={() => designer.isBusy || void leave(onClose)}>
      <DialogContent
        ref={panel}
        closeButton={false}
        className={cn(PANEL, PANEL_ON_PHONES)}
        onInput={noteInput}
        onOpenAutoFocus={(event) => {
          // By default the dialog would focus its first control on opening, here a header button.
          // The panel takes the focus instead.
          event.preventDefault()
          panel.current?.focus()
        }}
      >
        <DesignerHeader designer={designer} />
        {step === 'template' ? <TemplateStep designer={designer} /> : <EditStep designer={designer} />}
        <DesignerFooter
          designer={designer}
          onSave={() => void save()}
          onUseClassic={onUseClassic && (() => void leave(onUseClassic))}
        />
      </DialogContent>
    </Dialog>
  )
}

/** The editor of designed elements: a template first, then one screen of fields beside a live preview. */
export default function ElementTemplateDesigner({ type, ...props }: ElementDesignerProps) {
  // Renders nothing for other types. The check sits outside DesignerDialog so that its hooks run
  // only with a type they know, and never conditionally within one component.
  return isLiveElementType(type) && <DesignerDialog {...props} type={type} />
}
