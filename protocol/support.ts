export const TICKET_CATEGORIES = ['technical', 'account', 'billing', 'feature', 'other'] as const
export type TicketCategory = (typeof TICKET_CATEGORIES)[number]

export const TICKET_STATUSES = ['open', 'in_progress', 'resolved', 'closed'] as const
export type TicketStatus = (typeof TICKET_STATUSES)[number]

/** In characters. Blanks around a text count against the maximum, and not towards the minimum. */
export const TICKET_LENGTHS = {
  subject: { min: 5, max: 150 },
  description: { min: 20, max: 5000 },
} as const

export const SUPPORT_MAX_FILE_SIZE_DEFAULT = 50 * 1024 * 1024
export const SUPPORT_MAX_ATTACHMENTS_DEFAULT = 6

export const SUPPORT_ATTACHMENT_TYPES: readonly string[] = [
  'image/jpeg',
  'image/png',
  'image/gif',
  'image/webp',
  'video/mp4',
  'video/webm',
  'video/quicktime',
  'video/x-matroska',
  'video/x-msvideo',
]

export const isSupportedAttachmentType = (type: string): boolean => SUPPORT_ATTACHMENT_TYPES.includes(type)

/** An uploaded file, as a ticket request names it. */
export interface SupportAttachment {
  url: string
  fileName: string
  fileType: string
  fileSize: number
}

/** A ticket as its requester sees it. */
export interface SupportTicket {
  id: string
  /** The platform's own number, quoted where the help desk has given none. */
  reference: string
  zendeskTicketId?: string
  subject: string
  description: string
  category: TicketCategory
  status: TicketStatus
  /** "priority" marks an urgent ticket. */
  priority: 'normal' | 'priority'
  /** The room that it came from. */
  roomSlug: string
  attachments: readonly (SupportAttachment & { category: 'image' | 'video' })[]
  userId: string
  requesterName: string
  requesterEmail: string
  createdAt: string
  updatedAt: string
  resolvedAt: string | null
}

export interface HelpArticle {
  id: string
  title: string
  body: string
}
