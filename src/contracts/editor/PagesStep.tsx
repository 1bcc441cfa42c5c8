/*
 * Lays out a side column beside the document viewer for the three steps that show pages. Both
 * sides read the same draft and change it through the same editor, so an edit in the inspector
 * shows on the page and a field moved on the page shows in the inspector. Selecting and placing
 * are wired to the viewer on the fields step alone. The selection and the armed type live in the
 * editor's state, while the zoom is local.
 */
import { useRef, useState } from 'react'
import { useLive } from '@/lib/live/useLive'
import { useMediaQuery } from '@/lib/look/mediaQueries'
import { ContractDocumentViewer } from '../core/viewer/ContractDocumentViewer'
import type { PageRegistry } from '../core/viewer/usePageRegistry'
import { CONTRACT_ZOOM_STEPS } from '../core/viewer/viewPosition'
import { commitTyping } from './CommitInput'
import { ContractFieldInspector } from './fields/ContractFieldInspector'
import { ContractFieldPalette } from './fields/ContractFieldPalette'
import { KeyboardHelp } from './fields/KeyboardHelp'
import { ContractSigningOrderPanel } from './roles/ContractSigningOrderPanel'
import { ContractSettingsPanel } from './settings/ContractSettingsPanel'
import { type ContractEditor, STEP } from './state/ContractEditor'

/** A phone shows a page so small that a checkbox needs more than double size. */
const ZOOM_STEPS = [...CONTRACT_ZOOM_STEPS, 3]

interface PagesStepProps {
  editor: ContractEditor
  registry: PageRegistry
  timeZone?: string
}

/** The steps that show the pages: fields, signing order and settings. Only their side column differs. */
export function PagesStep({ editor, registry, timeZone }: PagesStepProps) {
  const { step, bytes, isReadingPdf, selectedId, armedType, activeRoleId, isSigned } = useLive(editor.state)
  const { draft, selected, isLocked, isCopy } = editor
  // Survives a move between fields, signing order and settings, since this component stays mounted
  // for all three. A visit to the document step resets it to 1.
  const [zoom, setZoom] = useState(1)
  const details = useRef<HTMLDivElement>(null)
  const isStacked = useMediaQuery('(max-width: 700px)')
  const isPlacing = step === STEP.fields
  // The props that the signing order and settings panels share.
  const panel = { draft, onChange: editor.edit, disabled: isLocked, issues: editor.highlightedProblems }

  const select = (fieldId: string, byPointer?: boolean) => {
    // Must come before the selection changes: the inspector is keyed by the field's id, so the
    // patch replaces its inputs, and text not yet committed would be lost with them.
    commitTyping()
    editor.state.patch({ selectedId: fieldId })
    // In the narrow layout the inspector may be out of view after a tap on a field. The scroll
    // waits a frame so that the new inspector is rendered, and `nearest` moves nothing if it is
    // visible already. A selection without the pointer does not scroll.
    if (byPointer && isStacked)
      requestAnimationFrame(() => details.current?.scrollIntoView({ block: 'nearest' }))
  }

  // The side column is keyed by step, so each step starts with a new element and its own scroll
  // position. The viewer has no such key and keeps its pages when the step changes.
  return (
    <div className="hv-editor-area" data-step={isPlacing ? 'fields' : undefined}>
      <div key={step} className="hv-editor-side">
        {isPlacing && (
          <>
            <ContractFieldPalette
              activeType={armedType}
              onChoose={(type) => editor.state.patch({ armedType: type })}
              fields={draft.fields}
              recipients={draft.recipients}
              activeRoleId={activeRoleId}
              onRoleChange={(roleId) => editor.state.patch({ activeRoleId: roleId })}
              currentPage={registry.currentPage}
              onPlace={(type, page) => editor.place(type, page)}
              disabled={isLocked || !bytes}
            />
            <div ref={details} className="hv-editor-details">
              {selected ? (
                <ContractFieldInspector
                  key={selected.id}
                  field={selected}
                  recipients={draft.recipients}
                  onEdit={editor.editField}
                  onDuplicate={editor.duplicateSelected}
                  onDelete={editor.deleteSelected}
                  disabled={isLocked}
                  metadataLocked={isCopy}
                />
              ) : (
                <KeyboardHelp />
              )}
            </div>
          </>
        )}
        {step === STEP.order && (
          <ContractSigningOrderPanel {...panel} bindingsLocked={isCopy} orderLocked={isSigned} />
        )}
        {step === STEP.settings && (
          <ContractSettingsPanel {...panel} editingCopy={isCopy} timeZone={timeZone} />
        )}
      </div>
      <ContractDocumentViewer
        {...registry}
        className="hv-editor-pages"
        bytes={bytes}
        sourceLoading={isReadingPdf}
        pages={draft.document?.pages ?? []}
        fields={draft.fields}
        recipients={draft.recipients}
        zoom={zoom}
        zoomSteps={ZOOM_STEPS}
        onZoomChange={setZoom}
        {...(isPlacing && {
          editable: !isLocked,
          selectedId,
          activeType: armedType,
          activeRoleId,
          onSelect: select,
        })}
        onEdit={editor.editField}
        onPlace={(type, page, x, y) => editor.place(type, page, { x, y })}
      />
    </div>
  )
}
