import { firstField, recordOf } from '@protocol/fields'
import { actionSetting, type PostPurchaseAction, readCheckout } from '@/elements/records/selling/checkout'
import { isOrderPaid } from '@/elements/records/selling/commerce'
import { formatInEnglish } from '@/lib/minorUnits'
import { escapeHtml } from '@/lib/safety/escapeHtml'
import { delayMail, mayMailRegistrant } from '../../accounts/invites/mailLimits'
import { hasLeftSince } from '../../accounts/users/colleagues'
import { type User, USERS } from '../../accounts/users/users'
import { type Fields, normalizeEmail } from '../../ground/http/fields'
import { letter } from '../../ground/letters'
import type { Message } from '../../ground/outbox'
import { badRequest, forbidden } from '../../ground/refusal'
import { mentioning } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { WORKSPACES } from '../../workspace/account/workspaces'
import { ELEMENTS } from '../../workspace/elements/libraryRecords'
import { billOf, markTold, lineName, needOwnOrder, type Order, paymentNoticeOf } from './orders'

type OrderLetter = 'receipt' | 'downloads'

const STYLES = {
  column: 'max-width:600px;margin:0 auto;font:16px/1.55 Inter,system-ui,sans-serif;color:#0f172a',
  band: 'margin:0 0 24px;padding:28px;border-radius:12px;background:#6a1fbf;color:#fff;font-size:24px;text-align:center',
  box: 'margin:20px 0;padding:4px 20px;border-radius:12px;background:#f6f3fc',
  link: 'color:#6a1fbf;font-weight:600',
  footer: 'margin-top:28px;color:#64748b;font-size:13px;text-align:center',
}

/** A piece of a mail in both of its forms. */
interface Block {
  text: string
  html: string
}

const block = (tag: string, text: string, style = ''): Block => ({
  text,
  html: text && `<${tag} style="${style}">${escapeHtml(text)}</${tag}>`,
})
const line = (text: string) => block('p', text)
const group = (style: string, blocks: readonly Block[]): Block => ({
  text: blocks.flatMap(({ text }) => text || []).join('\n\n'),
  html: `<div style="${style}">${blocks.map(({ html }) => html).join('\n')}</div>`,
})

const downloadsOf = ({ lines, promises }: Order) =>
  [...lines, { name: 'Your purchase', downloadUrl: promises.downloadUrl }].filter((one) => one.downloadUrl)

const downloadLinks = (order: Order): Block[] =>
  downloadsOf(order).map(({ name, downloadUrl }) => ({
    text: `📥 Download: ${name}\n${downloadUrl}`,
    html: `<p><a href="${escapeHtml(downloadUrl)}" style="${STYLES.link}">📥 Download: ${escapeHtml(name)}</a></p>`,
  }))

/**
 * Fills in an address for the buyer's questions, if the checkout named none, or that of a colleague
 * who has left since. The host needn't have confirmed their own address.
 */
export function withContact({ records }: Platform, order: Stored<Order>): Stored<Order> {
  const { ownerId, createdAt, promises } = order
  const owner = ownerId ? records.of(USERS).get(ownerId) : null
  const hasLeft = hasLeftSince({ records }, ownerId ?? '', normalizeEmail(promises.supportEmail), createdAt)
  const supportEmail =
    (!hasLeft && promises.supportEmail) ||
    records.of(WORKSPACES).find({ ownerId })?.contactEmail ||
    (owner?.email ?? '')
  return { ...order, promises: { ...promises, supportEmail } }
}

/** After a colleague has left, the owner gets the questions of buyers that went to them. */
export function takeBuyersMail(
  { records, events }: Platform,
  { id: ownerId, email }: Stored<User>,
  leaver: string,
) {
  const workspace = records.of(WORKSPACES).find({ ownerId })
  if (workspace?.contactEmail === leaver) records.of(WORKSPACES).update(workspace.id, { contactEmail: '' })
  const checkouts = records.of(ELEMENTS).list({ ownerId, type: 'checkout', id: mentioning(leaver) })
  for (const { id, data = {} } of checkouts) {
    const { branding } = readCheckout(data)
    if (normalizeEmail(branding.supportEmail) !== leaver) continue
    const own = { ...recordOf(data.branding), ...branding, supportEmail: email }
    records.of(ELEMENTS).update(id, { data: { ...data, branding: own } })
    events.announce('record.updated', ownerId, { kind: 'element', id })
  }
}

const QUESTIONS = 'Questions about your order? Reply to this email.'

export const envelopeOf = ({ customerEmail, promises }: Order) => ({
  to: customerEmail,
  fromName: promises.sellerName || undefined,
  replyTo: promises.supportEmail || undefined,
})

function framed(order: Order, subject: string, heading: string, blocks: readonly Block[]): Message {
  const greeting = line(`Hi ${order.customerName || 'there'},`)
  const body = group(STYLES.column, [block('h1', heading, STYLES.band), greeting, ...blocks])
  return { channel: 'email', ...envelopeOf(order), subject: subject.replace(/\s+/g, ' '), ...body }
}

/** The receipt that the host has worded among the checkout's actions. */
function hostsReceipt(order: Order, action: PostPurchaseAction, year: number): Message {
  const money = (minor: number) => formatInEnglish(minor, order.currency)
  const rows = order.lines.flatMap((line) => [
    block('p', lineName(line), 'margin-bottom:0;font-weight:700'),
    block('p', `Quantity: ${line.quantity} × ${money(line.priceMinor)}`, 'margin-top:0'),
  ])
  const subject = actionSetting(action, 'subject') || `Order Confirmation #${order.orderNumber}`
  const company = actionSetting(action, 'companyName') || order.promises.sellerName
  return framed(order, subject, 'Thank You for Your Purchase!', [
    line('Thank you for your purchase. Your order has been confirmed.'),
    group(STYLES.box, [
      block('h3', `Order #${order.orderNumber}`),
      ...rows,
      ...billOf({ ...order, lines: [] }).map(({ label, amountMinor }) =>
        line(`${label}: ${money(amountMinor)}`),
      ),
      block('h3', `Total: ${money(order.totalMinor)}`),
    ]),
    line(paymentNoticeOf(order) ?? ''),
    ...downloadLinks(order),
    line(actionSetting(action, 'customMessage')),
    line(order.promises.supportEmail && QUESTIONS),
    ...(company ? [block('p', `© ${year} ${company}. All rights reserved.`, STYLES.footer)] : []),
  ])
}

function plainReceipt(order: Order): Message {
  const bill = [...billOf(order), { label: 'Total', amountMinor: order.totalMinor }]
  return letter({
    ...envelopeOf(order),
    subject: `Order Confirmation #${order.orderNumber}`,
    heading: 'Thank you for your purchase!',
    lines: [
      `Hi ${order.customerName || 'there'},`,
      `Your order #${order.orderNumber} is paid.`,
      paymentNoticeOf(order) ?? '',
    ],
    bill: bill.map(({ label, amountMinor }) => [label, formatInEnglish(amountMinor, order.currency)]),
    links: downloadsOf(order).map(({ name, downloadUrl }) => ({
      label: `Download ${name}`,
      address: downloadUrl,
    })),
    smallPrint: order.promises.supportEmail && QUESTIONS,
  })
}

const downloadsLetter = (order: Order): Message =>
  framed(order, 'Your Digital Products Are Ready', 'Your Digital Products Are Ready!', [
    line('Thank you for your purchase! Your digital products are ready to download:'),
    ...downloadLinks(order),
    // The files are on the seller's own server, so nobody knows how long they stay.
    line('Please download your products soon.'),
    line(order.promises.supportEmail && QUESTIONS),
  ])

/** Mails the buyer of a paid order. Each kind of letter goes once, whoever asks for it again. */
function sendOrderLetter(platform: Platform, stored: Stored<Order>, kind: OrderLetter): void {
  const { customerEmail, ownerId, paymentId, told } = stored
  if (!customerEmail || told.includes(kind)) return
  // Orders that are free or confirmed by the host could be placed for any address. Their mails are
  // limited like invitations.
  if (!paymentId && !mayMailRegistrant(platform, ownerId, customerEmail)) return
  const order = withContact(platform, stored)
  const action = order.promises.actions.find(({ type }) => type === 'send_email')
  const year = new Date(platform.clock.now()).getUTCFullYear()
  const receipt = () => (action ? hostsReceipt(order, action, year) : plainReceipt(order))
  platform.records.transaction(() => {
    if (markTold(platform, order.id, kind))
      platform.outbox.send(kind === 'receipt' ? receipt() : downloadsLetter(order))
  })
}

/**
 * Sends the mails that the checkout has promised for a newly paid order. The page that would ask
 * for them may be closed.
 */
export function sendPromisedLetters(platform: Platform, order: Stored<Order>): void {
  const { promises, paymentId, lines } = order
  const actionOf = (wanted: string) => promises.actions.find(({ type }) => type === wanted)
  // Buyers who pay the host directly may have left long ago. The mail is then their only way to the
  // downloads.
  const getsReceipt = promises.sendsReceipt || !paymentId || actionOf('send_email') !== undefined
  if (getsReceipt) sendOrderLetter(platform, order, 'receipt')
  const mailsDownloads = firstField(recordOf(actionOf('deliver_digital')?.config), 'sendEmail', 'send_email')
  // A phone may have closed the event's page during the payment.
  const hasNoOtherWay = !getsReceipt && downloadsOf(order).length > 0
  if (hasNoOtherWay || (mailsDownloads && lines.some(({ downloadUrl }) => downloadUrl)))
    sendOrderLetter(platform, order, 'downloads')
}

/** A buyer's page asks for a mail about its order. Neither receiver nor words are the page's to choose. */
export function sendLetterToBuyer(platform: Platform, body: Fields): void {
  const order = needOwnOrder(platform, body.text('orderId'), body.text('session'))
  if (!isOrderPaid(order)) throw forbidden('This order is not paid.')
  if (!order.customerEmail) throw badRequest('This order has no email address.')
  sendOrderLetter(platform, order, body.text('letter') === 'downloads' ? 'downloads' : 'receipt')
}

/** Tells a buyer who has approved a payment that it was not taken. They may have closed the page that says so. */
export function sendRefusalLetter(platform: Platform, stored: Stored<Order>, objection: string): void {
  const { customerEmail, ownerId } = stored
  if (!customerEmail || delayMail(platform, ownerId, customerEmail, { isNew: false, isOwed: true }) > 0)
    return
  const order = withContact(platform, stored)
  platform.outbox.send(
    letter({
      ...envelopeOf(order),
      subject: `Order #${order.orderNumber} could not be completed`,
      lines: [`Hi ${order.customerName || 'there'},`, `${objection}. You have not been charged.`],
      smallPrint: order.promises.supportEmail && QUESTIONS,
    }),
  )
}

/** Tells the buyer that money is on its way back. */
export function sendRefundLetter(platform: Platform, stored: Stored<Order>, amountMinor: number): void {
  const order = withContact(platform, stored)
  const amount = formatInEnglish(amountMinor, order.currency)
  platform.outbox.send(
    letter({
      ...envelopeOf(order),
      subject: `Refund of ${amount} for order #${order.orderNumber}`,
      lines: [
        `Hi ${order.customerName || 'there'},`,
        `${amount} is on its way back to you, the way you paid. It can take a few days to show.`,
      ],
      smallPrint: order.promises.supportEmail && QUESTIONS,
    }),
  )
}
