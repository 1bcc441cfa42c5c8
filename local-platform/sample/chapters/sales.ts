/*
 * Sets up the sample shop and plays its orders, then adds a lead form and the visitors who filled
 * it in. Each pot becomes a product and a checkout element, and the ids of both are kept in the
 * order of POTS, so that a sale can name its product by number. Orders and leads are placed in
 * time by moving the story's clock, and heldAt then finds the event running at that moment, which
 * supplies the room and, for most orders, the buyer. The events therefore have to be stored before
 * addSales runs.
 */
import { leadTemplateOf } from '@/elements/records/lead-form/leadCaptureTemplates'
import {
  askingWhereTo,
  createCheckoutProduct,
  fillFromCatalog,
  readCheckout,
} from '@/elements/records/selling/checkout'
import { productFormOf } from '@/elements/records/selling/commerce'
import { PAYMENT_ACCOUNTS } from '../../commerce/account/paymentAccount'
import { type Product, PRODUCTS } from '../../commerce/products/products'
import { type OrderStory, playOrder } from '../../commerce/seedCommerce'
import { ELEMENT_FOLDERS, ELEMENTS } from '../../workspace/elements/libraryRecords'
import { SAVED_SESSIONS } from '../../workspace/history/savedSessions'
import { LEADS } from '../../workspace/leads/leads'
import { describeEngagement } from '../../workspace/leads/leadScore'
import { CLIENTS } from '../clients'
import { type Pot, potPicture } from '../pots'
import type { Story } from '../Story'
import { COLORS } from './workspace'

/**
 * SALES refers to these by position, so a new pot belongs at the end. The fields pot, glaze and
 * ground are used for the picture and are not stored with the product.
 */
const POTS: readonly (Partial<Product> & { name: string; pot: Pot; glaze: string; ground: string })[] = [
  {
    name: 'Moor mug',
    description: 'Holds a proper cup of tea. Each one is thrown by hand, so no two are alike.',
    type: 'physical',
    price: 34,
    category: 'Tableware',
    trackInventory: true,
    stockCount: 41,
    pot: 'mug',
    glaze: COLORS.clay,
    ground: '#efe3d3',
  },
  {
    name: 'Breakfast bowl',
    description: 'Deep enough for porridge, wide enough for soup.',
    type: 'physical',
    price: 42,
    category: 'Tableware',
    trackInventory: true,
    stockCount: 18,
    pot: 'bowl',
    glaze: COLORS.glaze,
    ground: '#dfe7e3',
  },
  {
    name: 'Bottle vase',
    description: 'One flower is enough.',
    type: 'physical',
    price: 78,
    category: 'From the kiln',
    trackInventory: true,
    stockCount: 6,
    pot: 'bottle',
    glaze: COLORS.honey,
    ground: '#f3e6df',
  },
  {
    name: 'The glaze notebook',
    description: 'Twenty-two recipes that have behaved for a year, with photographs of each.',
    type: 'digital',
    price: 19,
    category: 'Courses',
    downloadUrl: 'https://thistlemoor.example/glaze-notebook.pdf',
    pot: 'vase',
    glaze: '#8fb3a5',
    ground: '#e4e3ee',
  },
]

/** Without a buyer it was one of that day's audience. */
type Sale = readonly [daysAgo: number, product: number, more?: Partial<OrderStory>]

/**
 * The position of a row matters too: it sets the minute of the order, the participant who buys and
 * the address. A row put in the middle changes all of these for the rows after it. Refunds are in
 * minor units: 4200 is the full price of the bowl at 42, while 1000 is a part of the mug's 34.
 */
const SALES: readonly Sale[] = [
  [45, 0],
  [45, 3],
  [44, 1, { buyer: 'Amara Berg', ends: 'cancelled' }],
  [31, 2],
  [31, 2],
  [31, 0],
  [31, 1, { refund: { amountMinor: 4200 } }],
  [30, 0, { buyer: 'Bruno Rossi' }],
  [17, 3],
  [17, 3],
  [17, 0],
  [16, 3, { buyer: 'Maya Weiss' }],
  [11, 1, { buyer: 'Rafael Brandt', ends: 'failed' }],
  [6, 0, { buyer: 'Odile Marsh', refund: { amountMinor: 1000 } }],
  [1, 0],
  [1, 1],
  [1, 2],
  [0, 3, { buyer: 'Chiara Gruber' }],
]

/** Where pots were sent. */
const STREETS = ['Mill Lane', 'Harbour Road', 'Old Brewery Yard', 'Chapel Street', 'Quarry Rise']

/**
 * Visitors who filled in the form on stage, with how long they had stayed and how much they had
 * asked.
 */
const LEADS_LEFT = [
  { daysAgo: 45, client: 'tamsin', minutes: 41, questions: 1 },
  { daysAgo: 45, client: 'marcus', minutes: 58, questions: 2 },
  { daysAgo: 31, client: 'ravi', minutes: 22, questions: 0 },
  { daysAgo: 17, client: 'petra', minutes: 12, questions: 0 },
  { daysAgo: 17, client: 'jonah', minutes: 36, questions: 1 },
  { daysAgo: 17, client: 'anouk', minutes: 49, questions: 2 },
  { daysAgo: 1, client: 'milo', minutes: 18, questions: 0 },
  { daysAgo: 1, client: 'hester', minutes: 52, questions: 1 },
] as const

/** The event that was held at this time, if any. */
const heldAt = ({ platform, ownerId }: Story, momentMs: number) =>
  platform.records
    .of(SAVED_SESSIONS)
    .list({ ownerId })
    .find(({ startedAt, lastSeenAt }) => startedAt <= momentMs && momentMs < lastSeenAt)

/** The opening of the kiln starts an hour earlier than the workshops. */
const eventHour = (daysAgo: number) => (daysAgo === 31 ? 17 : 18)

/** The shop with its orders, and the leads. */
export async function addSales(story: Story) {
  const { platform, ownerId } = story
  const { records } = platform
  // The shop and its payment account have to be there before the oldest sale, 45 days ago.
  story.goTo(60)
  records.of(PAYMENT_ACCOUNTS).create({ ownerId, status: 'connected', isViaOAuth: false })
  const folder = { ownerId, name: 'Shop', color: COLORS.honey, order: 2 }
  const folderId = records.of(ELEMENT_FOLDERS).create(folder).id
  // Filled in step with POTS, so shop[2] belongs to the third pot. Its length also serves as the
  // position of the next product.
  const shop: { elementId: string; itemId: string }[] = []
  for (const { pot, glaze, ground, ...product } of POTS) {
    const image = await story.picture(product.name, potPicture(pot, { clay: '#d9b99b', glaze, ground }))
    const stored = records
      .of(PRODUCTS)
      .create({ ...productFormOf({ ...product, currency: 'GBP', image }), ownerId })
    // The record has its key in id, while the catalog function is given it as _id as well.
    const line = fillFromCatalog(createCheckoutProduct('', shop.length), { ...stored, _id: stored.id })
    const checkout = readCheckout({
      name: product.name,
      products: [line],
      pricing: { currency: 'GBP', currencySymbol: '£', discountCodesEnabled: true },
      // This discount can be won with the wheel "Spin for a discount".
      discountCodes: [{ code: 'SAVE10', enabled: true, type: 'percent', value: 10, minPurchase: 0 }],
      paymentMethods: [{ type: 'stripe', enabled: true, config: {} }],
      branding: { primaryColor: COLORS.clay, companyName: 'Thistlemoor Clay' },
    })
    const element = records.of(ELEMENTS).create({
      ownerId,
      folderId,
      type: 'checkout',
      name: product.name,
      data: { ...askingWhereTo(checkout) },
    })
    // The order needs both ids: the element that was on stage and the product line within its
    // checkout.
    shop.push({ elementId: element.id, itemId: line.id })
  }
  for (const [index, [daysAgo, product, more]] of SALES.entries()) {
    // Orders are two minutes apart, starting five minutes into the event's hour: the first row
    // falls at 18:05, and the fourth, at index 3 and 31 days ago, at 17:11. An event counts from
    // its start up to, but not including, its end.
    const event = heldAt(story, story.goTo(daysAgo, eventHour(daysAgo), 5 + 2 * index))
    const { elementId = '', itemId = '' } = shop[product] ?? {}
    // Counting starts at the sixth participant, and each row takes the next one, so no participant
    // buys twice at one event. Without an event, or with too few participants, the name is empty
    // unless the row gives one.
    const buyer = event?.participants[5 + index]?.name ?? ''
    const roomId = event?.roomId
    // Index 7 gives number 3 + 28 = 31 and street 7 % 5 = 2, so 31 Old Brewery Yard.
    const answers = { shipping_address: `${3 + 4 * index} ${STREETS[index % STREETS.length]}, Thistlemoor` }
    // The row's own details come last and replace the defaults, such as the buyer's name or a
    // failed payment.
    playOrder(platform, elementId, itemId, { buyer, road: 'stripe', ends: 'paid', roomId, answers, ...more })
  }

  story.goTo(59)
  // The template comes first in formConfig, so the three texts below replace its own. The form is
  // dated 59 days ago, before the first lead.
  const form = records.of(ELEMENTS).create({
    ownerId,
    folderId,
    type: 'lead_capture',
    name: 'Trade price list',
    data: {
      name: 'Trade price list',
      type: 'lead_magnet',
      formConfig: {
        ...leadTemplateOf('lead_magnet'),
        headline: 'Our trade price list',
        subheadline: 'Tell us where to send it.',
        buttonText: 'Send me the list',
      },
    },
  })
  for (const { daysAgo, client, minutes, questions } of LEADS_LEFT) {
    const { name, company, email } = CLIENTS[client]
    // A lead is left at the minute up to which the visitor had stayed: 41 minutes on day 45 is
    // 18:41, and 22 on day 31 is 17:22.
    const roomId = heldAt(story, story.goTo(daysAgo, eventHour(daysAgo), minutes))?.roomId ?? ''
    // Engagement is measured in seconds, so 41 minutes are passed as 2460. The fields after the
    // spread win over any of the same name in it. Milo has an empty company, so his formData has
    // no company field at all.
    records.of(LEADS).create({
      ...describeEngagement(minutes * 60, questions),
      ownerId,
      source: 'lead_capture',
      leadCaptureId: form.id,
      leadCaptureName: 'Trade price list',
      leadCaptureType: 'lead_magnet',
      meetingId: roomId,
      roomId,
      sessionId: `workshop-${daysAgo}`,
      participantId: email,
      participantName: name,
      formData: { name, email, ...(company && { company }) },
      consentGiven: true,
      signer: email,
      ghlDeliveryStatus: 'not_configured',
    })
  }
}
