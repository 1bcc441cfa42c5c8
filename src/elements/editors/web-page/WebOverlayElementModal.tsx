/*
 * Walks the host through four steps to set up a web page, with a live preview beside them. The
 * draft keeps the address as typed, while a copy with the checked address is derived on each
 * render. That same copy feeds both the preview and the save, so what is stored is what was shown.
 * Each step gets the editor and writes its changes into the draft, which starts the next render.
 */
import { Globe } from 'lucide-react'
import { createWebOverlayDraft, validateWebOverlayUrl } from '@/elements/records/webOverlay'
import WebOverlayRenderer from '@/elements/stage/web-page/WebOverlayRenderer'
import { text, useTranslation } from '@/lib/language/translate'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { previewProps } from '../shared/previewProps'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { AppearanceStep, DisplayStep, PageStep, PositionStep } from './webOverlaySteps'

/**
 * Each entry carries its own component in Body, so adding or moving a step here changes both the
 * wizard's list and what is shown for an index.
 */
const STEPS = [
  { id: 'page', label: text('Page'), description: text('Choose the page to show'), Body: PageStep },
  {
    id: 'display',
    label: text('Display'),
    description: text('Choose what people can do with it'),
    Body: DisplayStep,
  },
  { id: 'position', label: text('Position'), description: text('Place it on the stage'), Body: PositionStep },
  { id: 'look', label: text('Look'), description: text('Choose how it looks'), Body: AppearanceStep },
] as const

/** Creates or edits a web page for the stage. */
export default function WebOverlayElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const editor = useElementDraft(props, { read: createWebOverlayDraft })
  const { valid, normalized } = validateWebOverlayUrl(editor.draft.url)
  // An address that fails the check is blanked in this copy, so the preview does not load
  // half-typed text. The draft itself is left alone, which lets the input keep what was typed. Any
  // link on the draft is dropped from the copy as well.
  const overlay = { ...editor.draft, url: valid ? normalized : '', link: undefined }
  // An index outside the list falls back to the first step instead of failing to render.
  const { Body } = STEPS[editor.step] ?? STEPS[0]
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Web Overlay') : t('Create Web Overlay')}
      saveLabel={editor.isEditing ? t('Save Changes') : t('Create Overlay')}
      icon={Globe}
      accentColor="#60a5fa"
      steps={translateLabels(t, STEPS)}
      canProceed={valid && overlay.name.trim() !== ''}
      preview={
        <WebOverlayRenderer {...previewProps('web_overlay', overlay)} allowInteractionInPreview={false} />
      }
      previewMode="studio"
      showPreviewOnMobile
      onSave={() => editor.save(overlay)}
    >
      <Body editor={editor} />
    </ElementWizardShell>
  )
}
