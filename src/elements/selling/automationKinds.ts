import { Download, Gift, Heart, type LucideIcon, Mail, MessageCircle, Play, Tag, Users } from 'lucide-react'
import { text } from '@/lib/language/translate'

/** What can happen after a purchase, in the order in which the editor lists it. */
export const AUTOMATION_ACTION_TYPES: ReadonlyMap<string, { label: string; icon: LucideIcon }> = new Map([
  ['thank_you_message', { label: text('Thank-you message'), icon: Heart }],
  ['send_email', { label: text('Send receipt email'), icon: Mail }],
  ['deliver_digital', { label: text('Deliver digital products'), icon: Download }],
  ['move_to_breakout', { label: text('Move to breakout room'), icon: Users }],
  ['play_video', { label: text('Play onboarding video'), icon: Play }],
  ['upsell_offer', { label: text('Show upsell offer'), icon: Gift }],
  ['crm_tag', { label: text('Add CRM tag'), icon: Tag }],
  ['send_dm', { label: text('Send direct message'), icon: MessageCircle }],
])
