/*
 * Edits the consent sentence, with a small form that writes a link into it and a preview below.
 * The text belongs to the parent, while the unfinished link and the last selection are kept here.
 * Leaving the text area stores the selection, and adding a link replaces that range and then
 * clears both.
 */
import { useRef, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { useTranslation } from '@/lib/language/translate'
import { CONSENT_TEXT_MAX_LENGTH, DEFAULT_CONSENT_TEXT } from '../../core/document/contractDraft'
import type { ContractProblem } from '../../core/document/validateContract'
import { ContractConsentText } from '../../core/signature/ContractConsentText'

const NO_LINK = { label: '', address: '' }

/** The link as an agreement writes it; null for a label or address that would break out of it. */
function writeLink({ label, address }: typeof NO_LINK): string | null {
  // The label must not be blank or contain square brackets or line breaks, and the address must
  // start with http or https and hold no space or closing parenthesis. A label such as "Terms [2]"
  // gives null, since its brackets would end the link text early.
  const isUsable = /^[^[\]\r\n]+$/.test(label.trim()) && /^https?:\/\/[^\s)]+$/i.test(address.trim())
  return isUsable ? `[${label.trim()}](${address.trim()})` : null
}

interface AgreementEditorProps {
  value: string | undefined
  problem?: ContractProblem
  onChange: (agreement: string) => void
}

/** The sentence that signers tick, with its links and a preview. */
export function AgreementEditor({ value = DEFAULT_CONSENT_TEXT, problem, onChange }: AgreementEditorProps) {
  const t = useTranslation()
  // Saved on blur, because typing in the link inputs takes the focus away from the text area. A
  // ref is enough, as nothing drawn depends on it.
  const selection = useRef<{ start: number; end: number }>(null)
  const [parts, setParts] = useState(NO_LINK)
  const link = writeLink(parts)
  const addLink = () => {
    // With no stored selection the link goes at the end of the text.
    const { start, end } = selection.current ?? { start: value.length, end: value.length }
    const next = value.slice(0, start) + link + value.slice(end)
    // Over the limit nothing changes, and the link inputs keep what was typed.
    if (next.length > CONSENT_TEXT_MAX_LENGTH) return
    // The offsets belong to the old text and would point to the wrong place in the new one.
    selection.current = null
    onChange(next)
    setParts(NO_LINK)
  }
  return (
    <div className="grid gap-2 border-y py-4">
      <TextAreaField
        label={t('Signer agreement text')}
        help={t('Shown next to the checkbox signers tick before signing. Links use [text](https://link).')}
        error={problem && t(problem.sentence, problem.values)}
        rows={3}
        maxLength={CONSENT_TEXT_MAX_LENGTH}
        value={value}
        onChange={onChange}
        onBlur={({ target }) =>
          (selection.current = { start: target.selectionStart, end: target.selectionEnd })
        }
      />
      <Input
        aria-label={t('Link text')}
        placeholder={t('Link text, e.g. Terms and Conditions')}
        maxLength={200}
        value={parts.label}
        onChange={(event) => setParts({ ...parts, label: event.target.value })}
      />
      <div className="flex gap-2">
        <Input
          aria-label={t('Link URL')}
          placeholder="https://"
          inputMode="url"
          maxLength={500}
          value={parts.address}
          onChange={(event) => setParts({ ...parts, address: event.target.value })}
        />
        <Button type="button" variant="outline" disabled={!link} onClick={addLink}>
          {t('Add link')}
        </Button>
      </div>
      <p className="flex min-w-0 gap-2.5 rounded-lg bg-secondary p-3 text-xs">
        <input aria-hidden disabled type="checkbox" className="size-4 shrink-0" />
        <ContractConsentText text={value} />
      </p>
      {value !== DEFAULT_CONSENT_TEXT && (
        <Button type="button" variant="ghost" size="sm" onClick={() => onChange(DEFAULT_CONSENT_TEXT)}>
          {t('Reset to default text')}
        </Button>
      )}
    </div>
  )
}
