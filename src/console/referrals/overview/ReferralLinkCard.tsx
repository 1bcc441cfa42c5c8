/*
 * Shows one referral link and the ways to pass it on: copying, share buttons, a QR code and, where
 * allowed, renaming. The card picks a slug, turns it into an address with buildLink, and feeds
 * that one address to all of these. A rename runs in a small form that reports the new slug back
 * to the card. The card keeps that slug in its own state, shows it at once and then tells its
 * parent, so that the parent can load the account again.
 */
import { Mail, Pencil, QrCode, X } from 'lucide-react'
import { QRCodeSVG } from 'qrcode.react'
import { useState } from 'react'
import type { ReferralAccount } from '@protocol/partners/referrals'
import { useAction } from '@/components/actions/useAction'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { WebAddress } from '@/components/clipboard/WebAddress'
import { ReferralsSectionCard } from '@/components/money/ReferralsCards'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { text, useTranslation } from '@/lib/language/translate'
import { Note } from '../controls'
import { buildReferralLink, renameReferralLink } from '../referralsApi'

/** Where a link can be posted, each with the address that opens its composer. */
function shareAddresses(link: string, shareText: string, emailSubject: string) {
  // Link and texts are encoded because they sit inside another address: an unencoded "&" in the
  // share text would end the parameter, while "a&b" goes out as "a%26b". The same holds for the
  // line breaks in the mail body. LinkedIn and Facebook are given just the link, without the share
  // text.
  const encoded = encodeURIComponent
  return [
    { name: 'X', href: `https://x.com/intent/tweet?text=${encoded(shareText)}&url=${encoded(link)}` },
    { name: 'LinkedIn', href: `https://www.linkedin.com/sharing/share-offsite/?url=${encoded(link)}` },
    { name: 'Facebook', href: `https://www.facebook.com/sharer/sharer.php?u=${encoded(link)}` },
    {
      name: text('Email'),
      Icon: Mail,
      href: `mailto:?subject=${encoded(emailSubject)}&body=${encoded(`${shareText}\n\n${link}`)}`,
    },
  ]
}

/**
 * The form for a new link name. It keeps what is typed in its own state, so closing the box
 * discards it. onRenamed may receive undefined, when the rename answers without a slug.
 */
function RenameBox({ onRenamed, onClose }: { onRenamed: (slug?: string) => void; onClose: () => void }) {
  const t = useTranslation()
  const [name, setName] = useState('')
  // The card shows the new link also when this box was closed meanwhile.
  const rename = useAction(async (to: string) => onRenamed((await renameReferralLink(to))?.shareSlug), {
    failed: t('Could not rename the referral link.'),
    showsErrorInPlace: true,
  })
  return (
    <form
      className="rounded-lg border bg-foreground/3 p-3"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        // The name is trimmed before it is sent: " alex-team " goes out as "alex-team", and a name
        // of nothing but spaces is not sent. A failure shows in the field through rename.error, so
        // the promise can be dropped here.
        if (name.trim()) void rename.run(name.trim())
      }}
    >
      <Field
        label={t('New referral link name (your in-meeting display name stays the same)')}
        help={t('Renaming creates a new referral link. Your existing links still work.')}
        error={rename.error}
      >
        {(field) => (
          <div className="flex gap-2">
            <Input
              {...field}
              maxLength={50}
              placeholder="alex-team"
              value={name}
              onChange={({ target }) => setName(target.value)}
            />
            <Button type="submit" disabled={rename.isBusy || !name.trim()}>
              {rename.isBusy ? t('Saving...') : t('Save')}
            </Button>
            <Button type="button" variant="ghost" size="icon" aria-label={t('Close')} onClick={onClose}>
              <X aria-hidden />
            </Button>
          </div>
        )}
      </Field>
    </form>
  )
}

export interface ReferralLinkCardProps {
  affiliate: ReferralAccount
  title?: string
  description?: string
  /** This and the subject go out as they are, untranslated. */
  shareText?: string
  emailSubject?: string
  /**
   * Turns the slug into the address that is shown, copied, shared and drawn as the QR code.
   */
  buildLink?: (slug: string) => string
  /**
   * Also controls the orvaneRefId badge: a card that cannot be renamed does not show it.
   */
  canRename?: boolean
  onRenamed?: () => unknown
}

/** One tracked link, with the ways to hand it on. */
export function ReferralLinkCard({
  affiliate: { shareSlug, orvaneRefId },
  title = text('Your Referral Link'),
  description = text(
    'Share this tracked link to send people to your Halvo referral page (your credit is applied automatically).',
  ),
  shareText = 'Check out Halvo Studio and create your account here:',
  emailSubject = 'Try Halvo Studio',
  buildLink = buildReferralLink,
  canRename = true,
  onRenamed,
}: ReferralLinkCardProps) {
  const t = useTranslation()
  const [showsCode, setShowsCode] = useState(false)
  const [isRenaming, setRenaming] = useState(false)
  // The new name shows at once, and until the summary has a name other than the old one.
  const [renamed, setRenamed] = useState<{ from: string; to?: string }>()
  // Say the summary has "old" and a rename returned "new": from matches, so "new" shows. Once the
  // summary itself brings "new", from no longer matches and the summary's value is used again. A
  // rename that returned no slug leaves the summary's value in place.
  const slug = (renamed?.from === shareSlug && renamed.to) || shareSlug
  // This exit must stay below the hooks above, because React needs the same hooks to run on each
  // render.
  if (!slug) {
    return (
      <ReferralsSectionCard>
        <Note>{t('Your referral link is being generated. Check back in a moment.')}</Note>
      </ReferralsSectionCard>
    )
  }
  const link = buildLink(slug)
  // Stores the slug this rename started from along with the new one; without it, the local name
  // would go on hiding later changes in the summary. The parent is told last and its answer is not
  // awaited.
  const finishRenaming = (to?: string) => {
    setRenamed({ from: shareSlug, to })
    setRenaming(false)
    onRenamed?.()
  }
  // The parts below read the same link, so a rename changes the text, the copy button, the share
  // addresses and an open QR code together. The QR margin of 4 modules is the quiet border that
  // scanners need to find the code.
  return (
    <ReferralsSectionCard className="gap-3">
      <div>
        <div className="mb-1 flex items-center justify-between gap-2">
          <h4 className="font-semibold tracking-tight">{t(title)}</h4>
          {canRename && orvaneRefId && (
            <Badge variant="outline" className="font-mono max-sm:hidden">
              {orvaneRefId}
            </Badge>
          )}
        </div>
        <p className="text-sm text-muted-foreground lg:min-h-10">{t(description)}</p>
      </div>
      <div className="flex items-center gap-3 rounded-lg border bg-field py-2 pr-2 pl-3">
        <code className="min-w-0 flex-1 font-mono text-[13px] wrap-anywhere select-all">
          <WebAddress address={link} />
        </code>
        <CopyButton variant="default" size="sm" value={link} />
      </div>
      <div className="flex flex-wrap gap-1.5">
        {shareAddresses(link, shareText, emailSubject).map(({ name, Icon, href }) => (
          <Button key={name} asChild variant="outline" size="sm">
            <a href={href} target="_blank" rel="noopener noreferrer">
              {Icon && <Icon aria-hidden />}
              {t(name)}
            </a>
          </Button>
        ))}
        <Button
          variant="outline"
          size="sm"
          aria-expanded={showsCode}
          onClick={() => setShowsCode(!showsCode)}
        >
          <QrCode aria-hidden />
          {t('QR Code')}
        </Button>
        {canRename && (
          <Button
            variant="ghost"
            size="sm"
            title={t('Rename your referral link (does not change your display name)')}
            aria-expanded={isRenaming}
            onClick={() => setRenaming(!isRenaming)}
          >
            <Pencil aria-hidden />
            {t('Rename')}
          </Button>
        )}
      </div>
      {showsCode && (
        <QRCodeSVG
          value={link}
          title={t('QR Code')}
          size={156}
          marginSize={4}
          className="self-center rounded-lg"
        />
      )}
      {isRenaming && <RenameBox onRenamed={finishRenaming} onClose={() => setRenaming(false)} />}
    </ReferralsSectionCard>
  )
}
