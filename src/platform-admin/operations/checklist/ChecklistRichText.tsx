/*
 * Turns a checklist line with backticks into React nodes: plain text, code, and addresses that
 * copy themselves when pressed. The line is split at its backtick pairs, and each marked piece is
 * drawn as a button if it starts like a web address and as code if not.
 */
import { Check, Copy } from 'lucide-react'
import { useCopied } from '@/components/clipboard/useCopied'
import { WebAddress } from '@/components/clipboard/WebAddress'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'

const COPIED_SHOWN_MS = 1_600

/**
 * A successful copy swaps the icon for a tick through the hook's outcome, for the 1.6 seconds set
 * above. A failed one raises a message instead, and the address stays selectable inside the button
 * for copying by hand.
 */
function CopyableAddress({ address }: { address: string }) {
  const t = useTranslation()
  const { outcome, copy } = useCopied(COPIED_SHOWN_MS)
  async function copyAddress() {
    if (!(await copy(address))) toast.error(t("Couldn't copy that. Select the address and copy it by hand."))
  }
  return (
    <button
      type="button"
      title={t('Tap to copy this address')}
      aria-label={t('Copy {address}', { address })}
      onClick={() => void copyAddress()}
      className="focus-ring max-w-full rounded-md bg-primary/12 px-1.5 py-0.5 text-left font-mono text-xs text-highlight select-text wrap-anywhere hover:bg-primary/20"
    >
      <WebAddress address={address} />
      {outcome === 'copied' ? (
        <Check aria-label={t('Copied')} className="ml-1.5 inline size-3 text-success" />
      ) : (
        <Copy aria-hidden className="ml-1.5 inline size-3" />
      )}
    </button>
  )
}

/**
 * Gets the pieces at odd positions. Splitting on a pattern with a capture group keeps the captured
 * text, so "Run `npm test` now" becomes "Run ", "npm test" and " now", and position 1 is the
 * marked one. A backtick without a partner stays in the plain text.
 */
function MarkedRun({ run }: { run: string }) {
  if (!/^https?:/.test(run))
    return (
      <code className="rounded-sm bg-foreground/8 px-1 py-0.5 font-mono text-xs text-foreground">{run}</code>
    )
  // Punctuation at the end belongs to the sentence and would spoil the copied address. An address
  // followed by ")." loses both characters here, and the slice below prints them after the button,
  // so no text is lost.
  const address = run.replace(/[.,;:)]+$/, '')
  return (
    <>
      <CopyableAddress address={address} />
      {run.slice(address.length)}
    </>
  )
}

/** A line in which what stands between backticks is code, or an address that copies itself. */
export const ChecklistRichText = ({ text }: { text: unknown }) =>
  String(text)
    .split(/`([^`]+)`/)
    .map((piece, index) => (index % 2 === 0 ? piece : <MarkedRun key={index} run={piece} />))
