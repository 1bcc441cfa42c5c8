/*
 * Offers two buttons for the address of a campaign: one copies it and reports the outcome in a
 * toast, the other opens it in a new tab that gets no handle on this window. Both are disabled
 * while the address is empty.
 */
import { Check, Copy, ExternalLink } from 'lucide-react'
import { useCopied } from '@/components/clipboard/useCopied'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'

interface LinkButtonProps {
  url: string
  label: string
  size?: ButtonProps['size']
}

/** Copies a campaign's address. */
export function CampaignLinkCopyButton({ url, label }: LinkButtonProps) {
  const t = useTranslation()
  const { outcome, copy } = useCopied()
  const copyLink = async () => {
    // A failure shows in the toast alone, as the icon and the label change just for the outcome
    // 'copied'.
    if (await copy(url)) toast.success(t('Campaign link copied'))
    else toast.error(t('Unable to copy to clipboard'))
  }
  return (
    <Button variant="outline" disabled={!url} onClick={() => void copyLink()}>
      {outcome === 'copied' ? <Check aria-hidden className="text-success" /> : <Copy aria-hidden />}
      {outcome === 'copied' ? t('Copied!') : label}
    </Button>
  )
}

/** Opens a campaign's page in a new tab. */
export const CampaignLinkOpenButton = ({ url, label, size }: LinkButtonProps) => (
  <Button
    variant="outline"
    size={size}
    disabled={!url}
    onClick={() => window.open(url, '_blank', 'noopener')}
  >
    <ExternalLink aria-hidden />
    {label}
  </Button>
)
