/*
 * Provides the four form steps of the auction editor and the price check that the editor and the
 * price fields share. The steps keep no state of their own: they show the draft and send each
 * change back through patch, or through patchGroup for a nested group such as the item. Faults are
 * worked out from the draft at each render, so correcting one price can clear the message at
 * another.
 */
import { useQuery } from '@tanstack/react-query'
import { EyeOff, TrendingUp } from 'lucide-react'
import { Alert } from '@/components/ui/Alert'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import {
  type AuctionPayload,
  HIGHEST_AUCTION_AMOUNT,
  LONGEST_AUCTION_MINUTES,
} from '../../records/auction/auction'
import { AmountField, UNREADABLE_AMOUNT } from '../../selling/AmountField'
import { commerceApi } from '../../selling/commerceApi'
import {
  ColorInputField,
  EditorSection,
  NumberField,
  OptionCardGroup,
  SelectField,
  SettingToggleRow,
} from '../shared/controls'
import { PictureField } from '../shared/files/PictureField'
import { translateLabels } from '../shared/translateLabels'
import type { ElementDraft } from '../shared/useElementDraft'

type StepProps = ElementDraft<AuctionPayload>

const STEP = 'flex flex-col gap-5'
const PAIR = 'grid gap-4 sm:grid-cols-2'

/**
 * The values are the ones stored as auction_type. PricesStep compares with "english" to decide
 * whether the bidding rules are shown.
 */
const TYPES = [
  {
    value: 'english',
    label: text('Open bids'),
    description: text('Everyone sees the price rise'),
    icon: TrendingUp,
  },
  {
    value: 'silent',
    label: text('Silent'),
    description: text('Bids stay sealed until the end'),
    icon: EyeOff,
  },
] as const

/**
 * The value chosen here also decides which input OpenBidRules shows for the increment.
 */
const INCREMENTS = [
  { value: 'fixed', label: text('Dollars') },
  { value: 'percentage', label: text('Percent of the price') },
] as const

/**
 * Each pair starts with the key that its switch reads and writes in the notifications. The
 * constant assertion keeps those keys as exact types, so a key that does not exist there fails the
 * type check.
 */
const NOTICES = [
  ['notifyOnOutbid', text('When they are outbid')],
  ['notifyBeforeEnd', text('Shortly before the end')],
  ['notifyOnWin', text('When they win')],
  ['notifyOnLose', text('When they lose')],
] as const

/** What is wrong with an auction's prices, by field; empty for one that is right. */
export function priceFaults({
  starting_price: start,
  reserve_price: reserve,
  buy_now_price: buyNow,
  bid_increment: step,
}: AuctionPayload) {
  // The check common to all prices. Null counts as 0 and passes, which lets optional prices stay
  // empty.
  const wrong = (price: number | null) => {
    // NaN stands for an amount that could not be read. It has to be caught first, because NaN is
    // not greater than any limit and would pass the next check.
    if (Number.isNaN(price)) return UNREADABLE_AMOUNT
    return (price ?? 0) > HIGHEST_AUCTION_AMOUNT ? text('This amount is too high.') : ''
  }
  // Zero and null mean that there is no buy now price, so they are never too low. With a start of
  // 10 and a reserve of 50, a buy now price of 40 is too low, while 50 is accepted. Without a
  // reserve, 10 is too low because it must exceed the start.
  const isBuyNowLow = !!buyNow && (buyNow <= start || buyNow < (reserve ?? 0))
  // The rules between prices come before the general check, so each field shows one message. An
  // unreadable starting price fails the comparison with 0.01 and asks for a price. An unreadable
  // reserve is falsy, skips the comparison with the start, and is caught by the general check. A
  // reserve equal to the starting price is allowed.
  return {
    starting_price: start >= 0.01 ? wrong(start) : text('Enter a starting price.'),
    reserve_price:
      reserve && reserve < start ? text('The reserve cannot be below the starting price.') : wrong(reserve),
    buy_now_price: isBuyNowLow
      ? text('Must be above the starting price, and not below the reserve.')
      : wrong(buyNow),
    bid_increment: wrong(step),
  }
}

/**
 * The picture field edits only the first image and keeps the rest: choosing X for [A, B, C] gives
 * [X, B, C]. The auction name belongs to the draft itself and the other fields to its item group,
 * hence the two patch functions. The item's name serves as placeholder for the auction name, so
 * the host can see what an empty one refers to. An emptied estimated value is stored as 0.
 */
export function ItemStep({ draft: { name, item }, patch, patchGroup }: StepProps) {
  const t = useTranslation()
  return (
    <div className={STEP}>
      <TextField
        label={t('Item name')}
        placeholder={t('Signed first edition')}
        maxLength={120}
        value={item.name}
        onChange={(typed) => patchGroup('item', { name: typed })}
      />
      <TextAreaField
        label={t('Description')}
        maxLength={1_000}
        value={item.description}
        onChange={(description) => patchGroup('item', { description })}
      />
      <PictureField
        label={t('Picture')}
        value={item.images[0] ?? ''}
        onChange={(address) => patchGroup('item', { images: [address, ...item.images.slice(1)] })}
      />
      <div className={PAIR}>
        <TextField
          label={t('Auction name')}
          placeholder={item.name}
          maxLength={120}
          value={name}
          onChange={(typed) => patch({ name: typed })}
        />
        <AmountField
          label={t('Estimated value')}
          currency="USD"
          value={item.estimatedValue}
          onChange={(value) => patchGroup('item', { estimatedValue: value ?? 0 })}
        />
      </div>
    </div>
  )
}

/**
 * The rules for open bids. Changing the unit patches increment_type alone, so an increment of 5
 * dollars turns into 5 percent until somebody changes the number. The extension times are shown
 * only while late bids extend the auction, and switching that off does not clear them.
 */
function OpenBidRules({ draft, patch }: StepProps) {
  const t = useTranslation()
  // Used by the dollar input only, which can hand back an unreadable amount. An empty fault is
  // passed on without being translated.
  const fault = priceFaults(draft).bid_increment
  // Both times are in seconds, from 1 to 600. This is called as a plain function: as a component
  // defined during render it would be a new type each time, and React would rebuild the input and
  // lose the focus while typing.
  const seconds = (field: 'extension_threshold' | 'extension_time', label: string) => (
    <NumberField
      label={label}
      unit="s"
      min={1}
      max={600}
      value={draft[field]}
      onChange={(value) => patch({ [field]: value })}
    />
  )
  return (
    <>
      <div className={PAIR}>
        {draft.increment_type === 'fixed' ? (
          <AmountField
            label={t('Bid increment')}
            currency="USD"
            error={fault && t(fault)}
            value={draft.bid_increment}
            onChange={(step) => patch({ bid_increment: step ?? 0 })}
          />
        ) : (
          <NumberField
            label={t('Bid increment')}
            min={0.01}
            max={HIGHEST_AUCTION_AMOUNT}
            step={0.01}
            value={draft.bid_increment}
            onChange={(bid_increment) => patch({ bid_increment })}
          />
        )}
        <SelectField
          label={t('Counted in')}
          options={translateLabels(t, INCREMENTS)}
          value={draft.increment_type}
          onChange={(increment_type) => patch({ increment_type })}
        />
      </div>
      <SettingToggleRow
        label={t('Late bids extend the auction')}
        checked={draft.extend_on_bid}
        onCheckedChange={(extend_on_bid) => patch({ extend_on_bid })}
      />
      {draft.extend_on_bid && (
        <div className={PAIR}>
          {seconds('extension_threshold', t('A bid in the last'))}
          {seconds('extension_time', t('Adds'))}
        </div>
      )}
    </>
  )
}

/**
 * Choosing silent hides the rules for open bids but leaves their values in the draft, so they are
 * back when the host returns to open bids.
 */
export function PricesStep(editor: StepProps) {
  const t = useTranslation()
  const { draft, patch } = editor
  const faults = priceFaults(draft)
  // An emptied field is stored as 0. For the reserve and the buy now price that means none, while
  // for the starting price it brings up the request to enter one. The field name must be a key of
  // both the faults and the draft, since it reads from each.
  const price = (field: keyof typeof faults, label: string, help?: string) => (
    <AmountField
      {...{ label, help }}
      currency="USD"
      error={faults[field] && t(faults[field])}
      value={draft[field]}
      onChange={(value) => patch({ [field]: value ?? 0 })}
    />
  )
  return (
    <div className={STEP}>
      <OptionCardGroup
        label={t('Type')}
        options={translateLabels(t, TYPES)}
        value={draft.auction_type}
        onChange={(auction_type) => patch({ auction_type })}
      />
      <p className="text-sm text-muted-foreground">
        {t(
          'Everybody in a meeting can bid. The audience of a webinar or live stream only follows the auction.',
        )}
      </p>
      <div className={PAIR}>
        {price('starting_price', t('Starting price'))}
        <NumberField
          label={t('Duration')}
          unit={t('minutes')}
          min={1}
          max={LONGEST_AUCTION_MINUTES}
          value={draft.duration}
          onChange={(duration) => patch({ duration })}
        />
        {price('reserve_price', t('Reserve price'), t('Optional. Guests never see it.'))}
        {price('buy_now_price', t('Buy now price'), t('Optional. Ends the auction at once.'))}
      </div>
      {draft.auction_type === 'english' && <OpenBidRules {...editor} />}
    </div>
  )
}

/**
 * The card section only informs, and the shipping switch is the one thing here that changes the
 * draft. The answer about cards is cached under its query key, so coming back to this step can
 * show it at once.
 */
export function PaymentStep({ draft, patchGroup }: StepProps) {
  const t = useTranslation()
  const { data } = useQuery({
    queryKey: ['auction-card-payments'],
    queryFn: commerceApi.getPaymentAvailability,
  })
  // The outer data comes from the query and the inner one from the response. The result is
  // undefined until an answer arrives, or when the request fails, so the notices below compare
  // with true and false exactly. A plain falsy check would warn that Stripe is not connected while
  // the answer is still on its way.
  const takesCards = data?.data?.stripe
  return (
    <div className={STEP}>
      <EditorSection
        title={t('Card payment')}
        description={t('The winner pays the winning bid, in US dollars.')}
      >
        {takesCards === true && (
          <Alert severity="info">{t('Stripe is connected. The winner pays by card.')}</Alert>
        )}
        {takesCards === false && (
          <Alert severity="warning">
            {t(
              'Stripe is not connected. You get the details of the winner and collect the payment yourself.',
            )}
          </Alert>
        )}
      </EditorSection>
      <SettingToggleRow
        label={t('Ask for a shipping address')}
        checked={draft.item.shippingRequired}
        onCheckedChange={(shippingRequired) => patchGroup('item', { shippingRequired })}
      />
    </div>
  )
}

/**
 * Each control sends only its own key, and the group name says whether it goes to branding or to
 * notifications. A new notice needs an entry in the list above and no change here.
 */
export function LookStep({ draft: { branding, notifications }, patchGroup }: StepProps) {
  const t = useTranslation()
  return (
    <div className={STEP}>
      <div className={PAIR}>
        <ColorInputField
          label={t('Primary color')}
          value={branding.primaryColor}
          onChange={(primaryColor) => patchGroup('branding', { primaryColor })}
        />
        <ColorInputField
          label={t('Accent color')}
          value={branding.accentColor}
          onChange={(accentColor) => patchGroup('branding', { accentColor })}
        />
        <SettingToggleRow
          label={t('Show latest bids')}
          checked={branding.showBidHistory}
          onCheckedChange={(showBidHistory) => patchGroup('branding', { showBidHistory })}
        />
        <SettingToggleRow
          label={t('Show number of bidders')}
          checked={branding.showParticipantCount}
          onCheckedChange={(showParticipantCount) => patchGroup('branding', { showParticipantCount })}
        />
      </div>
      <EditorSection title={t('Notices')} description={t('For bidders who have minimized the auction.')}>
        <div className={PAIR}>
          {NOTICES.map(([field, label]) => (
            <SettingToggleRow
              key={field}
              label={t(label)}
              checked={notifications[field]}
              onCheckedChange={(isOn) => patchGroup('notifications', { [field]: isOn })}
            />
          ))}
        </div>
      </EditorSection>
    </div>
  )
}
