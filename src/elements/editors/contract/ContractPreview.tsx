/*
 * Draws a small paper sheet from the contract draft, with its content above and its signature
 * lines below. A PDF is shown by icon and file name, typed text by grey bars, and an empty draft
 * by a pale icon. The signature lines come either from the signing settings or from signatures
 * already given, brought into one shape so that the sheet draws both alike.
 */
import { FileText } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { type ContractElement, contractSignatureList, signatureSettingsOf } from '../../records/contract'

/**
 * The widths double as React keys, so no two may be equal.
 */
const LINE_WIDTHS = ['55%', '100%', '92%', '97%', '88%', '64%']
/**
 * With five signatures the sheet shows three lines and then "+2 more".
 */
const MAX_LINES = 3

function Body({ contract }: { contract: ContractElement }) {
  const t = useTranslation()
  // A file wins over text: a contract with both is drawn as a PDF.
  if (!contract.file_url && contract.content.trim())
    return LINE_WIDTHS.map((width) => (
      <span key={width} className="h-2 self-start rounded-full bg-slate-200" style={{ width }} />
    ))
  return (
    <>
      <FileText
        aria-hidden
        className={contract.file_url ? 'size-10 text-indigo-500' : 'size-10 text-slate-300'}
      />
      {contract.file_url && <Badge>PDF</Badge>}
      <span className="max-w-full truncate">
        {contract.file_url ? contract.file_name || t('Contract') : t('No content yet')}
      </span>
    </>
  )
}

function signatureLinesOf(contract: ContractElement): { id: string; label: string }[] {
  const settings = signatureSettingsOf(contract)
  // Settings that are switched off give no lines even if they still hold fields. Without settings,
  // the signatures of the contract itself are listed under their signers' names.
  if (settings) return settings.enabled ? settings.fields : []
  return contractSignatureList(contract).map(({ party, user_name }) => ({ id: party, label: user_name }))
}

/** A sketch of the contract as a sheet of paper. */
export function ContractPreview({ contract }: { contract: ContractElement }) {
  const t = useTranslation()
  const lines = signatureLinesOf(contract)
  // Counts all the lines, not just those drawn, so the heading stays right when the list is cut
  // short.
  const count = lines.length
  return (
    <div className="absolute inset-0 flex flex-col items-center justify-center gap-3 p-4">
      <div className="w-60 max-w-full rounded-xl bg-white p-5 text-xs text-slate-600 shadow-float">
        <div className="flex h-28 flex-col items-center justify-center gap-2">
          <Body contract={contract} />
        </div>
        {count > 0 && (
          <div className="mt-3 flex flex-col gap-2 border-t border-slate-200 pt-3">
            <p className="font-semibold text-slate-900">
              {count === 1 ? t('{count} signature', { count }) : t('{count} signatures', { count })}
            </p>
            {lines.slice(0, MAX_LINES).map(({ id, label }) => (
              <p key={id} className="h-7 truncate border-b border-dashed border-slate-400">
                {label}
              </p>
            ))}
            {count > MAX_LINES && <p>{t('+{count} more', { count: count - MAX_LINES })}</p>}
          </div>
        )}
      </div>
      <div className="flex gap-2">
        <Badge variant="secondary">{contract.mode === 'interactive' ? t('Interactive') : t('Static')}</Badge>
        <Badge variant="secondary">{contract.display_mode === 'modal' ? t('Modal') : t('Fullscreen')}</Badge>
      </div>
    </div>
  )
}
