import { createCheckoutProduct, fillFromCatalogue, readCheckout } from '@/elements/records/selling/checkout'
import { productFormOf } from '@/elements/records/selling/commerce'
import { leadTemplateOf } from '@/elements/records/lead-form/leadCaptureTemplates'
import { PAYMENT_ACCOUNTS } from '../../commerce/account/paymentAccount'
import { type Product, PRODUCTS } from '../../commerce/products/products'
import { type OrderStory, playOrder } from '../../commerce/seedCommerce'
import { ELEMENT_FOLDERS, ELEMENTS } from '../../workspace/elements/libraryRecords'
import { LEADS } from '../../workspace/leads/leads'
import { describeEngagement } from '../../workspace/leads/leadScore'
import { type Pot, potPicture } from '../pots'
import type { Story } from '../Story'
import { COLORS } from './workspace'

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

type Sale = readonly [daysAgo: number, product: number, buyer: string, more?: Partial<OrderStory>]

const SALES: readonly Sale[] = [
  [45, 0, 'Greta Lindqvist'],
  [45, 3, 'Nils Okafor'],
  [44, 1, 'Amara Berg', { ends: 'cancelled' }],
  [31, 2, 'Hugo Moreau'],
  [31, 2, 'Imani Novak'],
  [31, 0, 'Priya Quint'],
  [31, 1, 'Wen Pereira', { refund: { amountMinor: 4200 } }],
  [30, 0, 'Bruno Rossi'],
  [17, 3, 'Elif Haddad'],
  [17, 3, 'Tomas Ueda'],
  [17, 0, 'Yara Sato'],
  [16, 3, 'Maya Weiss'],
  [11, 1, 'Rafael Brandt', { ends: 'failed' }],
  [6, 0, 'Odile Marsh', { refund: { amountMinor: 1000 } }],
  [1, 0, 'Sofia Dahl'],
  [1, 1, 'Keiko Costa'],
  [1, 2, 'Devon Silva'],
  [0, 3, 'Chiara Gruber'],
]

/** Visitors who left their address in the form on stage: how long they had stayed, and what they had asked. */
const LEADS_LEFT = [
  { daysAgo: 45, name: 'Tamsin Cole', company: 'Harrow Lane Café', minutes: 41, questions: 1 },
  { daysAgo: 31, name: 'Ravi Menon', company: 'Saltings Supper Club', minutes: 22, questions: 0 },
  { daysAgo: 17, name: 'Marcus Ode', company: 'Brightwater Hotel', minutes: 58, questions: 2 },
  { daysAgo: 17, name: 'Petra Lund', company: '', minutes: 12, questions: 0 },
  { daysAgo: 1, name: 'Jonah Feld', company: 'Feld & Daughters', minutes: 36, questions: 1 },
  { daysAgo: 1, name: 'Anouk Visser', company: 'The Quiet Spoon', minutes: 49, questions: 2 },
]

/** The shop with its orders, and the leads. */
export async function addSales(story: Story) {
  const { platform, ownerId } = story
  const { records } = platform
  story.goTo(60)
  records.of(PAYMENT_ACCOUNTS).create({ ownerId, status: 'connected', isViaOAuth: false })
  const folder = { ownerId, name: 'Shop', color: COLORS.honey, order: 2 }
  const folderId = records.of(ELEMENT_FOLDERS).create(folder).id
  const shop: { elementId: string; itemId: string }[] = []
  for (const { pot, glaze, ground, ...product } of POTS) {
    const image = await story.picture(product.name, potPicture(pot, { clay: '#d9b99b', glaze, ground }))
    const stored = records
      .of(PRODUCTS)
      .create({ ...productFormOf({ ...product, currency: 'GBP', image }), ownerId })
    const line = fillFromCatalogue(createCheckoutProduct('', shop.length), { ...stored, _id: stored.id })
    const data = readCheckout({
      name: product.name,
      products: [line],
      pricing: { currency: 'GBP', currencySymbol: '£' },
      paymentMethods: [{ type: 'stripe', enabled: true, config: {} }],
      branding: { primaryColor: COLORS.clay, companyName: 'Thistlemoor Clay' },
    })
    const element = records
      .of(ELEMENTS)
      .create({ ownerId, folderId, type: 'checkout', name: product.name, data: { ...data } })
    shop.push({ elementId: element.id, itemId: line.id })
  }
  for (const [daysAgo, product, buyer, more] of SALES) {
    story.goTo(daysAgo, 18)
    const { elementId = '', itemId = '' } = shop[product] ?? {}
    playOrder(platform, elementId, itemId, { buyer, road: 'stripe', ends: 'paid', ...more })
  }

  story.goTo(59)
  const form = records.of(ELEMENTS).create({
    ownerId,
    folderId,
    type: 'lead_capture',
    name: 'Trade price list',
    data: { name: 'Trade price list', type: 'lead_magnet', formConfig: leadTemplateOf('lead_magnet') },
  })
  const roomId = story.roomId('Live Workshops')
  for (const { daysAgo, name, company, minutes, questions } of LEADS_LEFT) {
    story.goTo(daysAgo, 19)
    const email = `${name.toLowerCase().replace(' ', '.')}@example.com`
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
    })
  }
}
