/*
 * Lets the user pick a role and a kind of field, then start placing that field by press, by drag
 * or with a button for the current page. The active role and kind belong to the parent and come
 * back as props after each callback. The one piece of local state is the role for which a kind was
 * last chosen, which tells a repeated press that stops placing from one that continues for another
 * role. The list at the end counts the placed fields by role id.
 */
import {
  AtSign,
  Calendar,
  CaseUpper,
  type LucideIcon,
  Plus,
  Signature,
  SquareCheck,
  Type,
} from 'lucide-react'
import { useState } from 'react'
import type { ContractFieldType, ContractTemplateRole } from '@protocol/contracts/records'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import type { ContractField } from '../../core/document/contractDraft'
import { CONTRACT_FIELD_TYPES } from '../../core/document/fields'
import { FIELD_DRAG_TYPE } from '../../core/viewer/ContractPageCanvas'
import { EditorPanel, RoleDot } from '../EditorPanel'

/**
 * Covers every ContractFieldType, so a new kind needs an icon here before the code compiles.
 */
const ICONS: Record<ContractFieldType, LucideIcon> = {
  signature: Signature,
  initials: CaseUpper,
  date: Calendar,
  email: AtSign,
  text: Type,
  checkbox: SquareCheck,
}

/**
 * Shared by the role chips and the kind buttons. The selected look hangs on aria-pressed, so a
 * button using these classes must set that attribute or it will never appear chosen.
 */
const TOGGLE_CLASSES =
  'focus-ring flex min-w-0 items-center gap-2 border border-input bg-field px-3 font-medium transition-colors hover:border-control disabled:opacity-50 aria-pressed:border-ring aria-pressed:bg-primary/15 pointer-coarse:min-h-11'

interface ContractFieldPaletteProps {
  /**
   * Null while no field is being placed.
   */
  activeType: ContractFieldType | null
  onChoose: (type: ContractFieldType | null) => void
  fields: readonly ContractField[]
  recipients: readonly ContractTemplateRole[]
  activeRoleId: string
  onRoleChange: (roleId: string) => void
  /**
   * Counts from zero: the button shows page 1 for 0, while onPlace receives the 0 unchanged.
   */
  currentPage: number
  onPlace: (type: ContractFieldType, page: number) => void
  disabled: boolean
}

/**
 * Only reports the chosen role. The kind being placed stays as it is, which is why KindButtons has
 * to notice a change of role by itself.
 */
function RoleChips({ recipients, activeRoleId, onRoleChange }: ContractFieldPaletteProps) {
  const t = useTranslation()
  return (
    <div className="grid gap-2">
      <p className="hv-editor-roomy text-xs font-medium text-muted-foreground">{t('Assign to role')}</p>
      <fieldset
        aria-label={t('Assign new fields to')}
        className="hv-editor-strip flex min-w-0 flex-wrap gap-1.5"
      >
        {recipients.map(({ roleId, name, color }) => (
          <button
            key={roleId}
            type="button"
            aria-pressed={roleId === activeRoleId}
            className={`${TOGGLE_CLASSES} h-8 max-w-full rounded-full text-xs`}
            onClick={() => onRoleChange(roleId)}
          >
            <RoleDot color={color} />
            <span className="truncate">{name}</span>
          </button>
        ))}
      </fieldset>
    </div>
  )
}

/**
 * Pressing the active kind again stops placing, but only for the same role. Say Signature is
 * pressed for role A and then role B is chosen: the next press on Signature finds chosenFor still
 * at A, so it chooses Signature again and records B. One more press now matches both kind and role
 * and sends null.
 */
function KindButtons({ activeType, activeRoleId, onChoose, disabled }: ContractFieldPaletteProps) {
  const t = useTranslation()
  // The initial value is read on the first render only. Later role changes deliberately leave it
  // behind, since the difference between the two is what `press` tests.
  const [chosenFor, setChosenFor] = useState(activeRoleId)
  // Every choice made in this component goes through here, so the kind and the role it was chosen
  // for are recorded together.
  const choose = (type: ContractFieldType | null) => {
    onChoose(type)
    setChosenFor(activeRoleId)
  }
  const press = (type: ContractFieldType) => {
    // After another role was chosen, the same kind is pressed for that role, not to stop placing.
    const stopsPlacing = type === activeType && chosenFor === activeRoleId
    choose(stopsPlacing ? null : type)
  }
  return (
    <div className="hv-editor-strip grid grid-cols-2 gap-1.5">
      {CONTRACT_FIELD_TYPES.map(({ type, label }) => {
        const Icon = ICONS[type]
        return (
          <button
            key={type}
            type="button"
            draggable={!disabled}
            aria-pressed={type === activeType}
            className={`${TOGGLE_CLASSES} h-10 cursor-grab rounded-lg`}
            onClick={() => press(type)}
            onDragStart={({ dataTransfer, currentTarget }) => {
              // The kind travels under the type name exported by the page canvas module, so both
              // sides must use this same constant.
              dataTransfer.setData(FIELD_DRAG_TYPE, type)
              // The field's top left corner lands at the pointer, so the picture hangs there too.
              dataTransfer.setDragImage(currentTarget, 0, 0)
              // Calls choose and not press: dragging the kind that is already active must keep it
              // active, where press would switch it off.
              choose(type)
            }}
          >
            <Icon aria-hidden className="size-4 shrink-0 text-highlight" />
            {t(label)}
          </button>
        )
      })}
    </div>
  )
}

/** Chooses whose field comes next and of which kind, and counts what each role has. */
export function ContractFieldPalette(props: ContractFieldPaletteProps) {
  // With no active kind the add button is disabled, and its handler checks again, which also
  // narrows the type from null. In the counts, a field whose roleId matches no recipient appears
  // in no row.
  const { activeType, currentPage, recipients, fields } = props
  const t = useTranslation()
  return (
    <EditorPanel
      className="hv-editor-palette"
      title={t('Fillable fields')}
      hint={t('Choose a field, then tap the PDF. On desktop you can also drag it onto a page.')}
      disabled={props.disabled}
    >
      <RoleChips {...props} />
      <KindButtons {...props} />
      <p aria-live="polite" className="min-[701px]:min-h-8 text-xs text-muted-foreground">
        {activeType
          ? t('Tap the page to place your field. Press Escape to stop placing.')
          : t('Select a placed field to edit it.')}
      </p>
      <Button
        type="button"
        variant="outline"
        size="sm"
        wrap
        disabled={!activeType}
        onClick={() => activeType && props.onPlace(activeType, currentPage)}
      >
        <Plus aria-hidden />
        {t('Add selected field to page {value}', { value: currentPage + 1 })}
      </Button>
      <div className="grid gap-2 border-t pt-4">
        <h4 className="text-xs font-medium text-muted-foreground">{t('Fields by role')}</h4>
        <ul className="grid gap-2">
          {recipients.map(({ roleId, name, color }) => (
            <li key={roleId} className="flex min-w-0 items-center gap-2">
              <RoleDot color={color} />
              <span className="flex-1 truncate">{name}</span>
              <span className="text-muted-foreground tabular-nums">
                {fields.filter((field) => field.roleId === roleId).length}
              </span>
            </li>
          ))}
        </ul>
      </div>
    </EditorPanel>
  )
}
