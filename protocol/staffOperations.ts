/** What the read-only tabs of the staff console show. Unknown figures are left out. */

export interface PlatformRoom {
  id: string
  roomId?: string
  roomName?: string
  roomType?: string
  ownerName?: string
  ownerEmail?: string
  roomPermalink?: string
  createdAt?: string
}

export interface PartnerWorkspace {
  id: string
  name: string
  email: string
  status: string
  /** Whether white label is switched on. */
  enabled: boolean
  domain: string
  domainVerified: boolean
  memberships: number
  pendingInvitations: number
  /** Empty when no owner is linked. */
  ownerId: string
}

/** The digital rewards of one kind on one day. */
export interface DailyRewardCostRow {
  _id: { day: string; actionType: string }
  count: number
  /** What was issued, less what was taken back or paid out. */
  amount: number
  issued?: number
}

/** The monthly price of a gigabyte, unless another rate is given. */
export const USUAL_STORAGE_RATE_USD = 0.02

export interface PlatformCosts {
  tokenPriceUsd?: number | string
  storageRatePerGbUsd?: number | string
  storageBytes?: number | string
  recordingCount?: number
  recordingSeconds?: number
  tokensToday?: DailyRewardCostRow[]
  tokensMonth?: DailyRewardCostRow[]
}

export interface ChangelogEntry {
  id?: string
  deploySha?: string
  deploy_sha?: string
  deployedAt?: string
  deployed_at?: string
  category: string
  impact: string
  title: string
  summary: string
  source?: string
  branch?: string
}

export interface Deploy {
  sha?: string
  environment?: string
  branch?: string
  replicaId?: string
  region?: string
}

export interface HealthCheck {
  id: string
  label: string
  status: 'healthy' | 'degraded' | 'critical'
  detail: string
}

type Figures<Name extends string> = Partial<Record<Name, number>>

export interface SystemHealth {
  status?: string
  checkedAt?: string
  uptimeHuman?: string
  uptimeSeconds?: number
  signals?: Figures<'liveRooms' | 'failedRecordings' | 'failedRecordings24h' | 'processingRecordings'>
  checks?: HealthCheck[]
  deploy?: Deploy
  process?: Figures<'memoryRssMb' | 'heapUsedMb' | 'heapTotalMb'>
  system?: Figures<'memUsedPercent' | 'freeMemMb' | 'totalMemMb' | 'loadAvg1' | 'loadAvg5' | 'loadAvg15'>
  database?: {
    name?: string
    serverStatus?: { connections?: { current: number; available: number }; error?: string }
    dbStats?: Figures<'dataSizeMb' | 'storageSizeMb'>
    collectionCount?: number
  }
  realtime?: {
    adapterEnabled?: boolean
    adapterHealthy?: boolean
    connectedSockets?: number
    redisRequired?: boolean
  }
}

export interface FailedRecording {
  id: string
  name: string
  createdAt: string
  user?: { email: string } | null
  meetingId?: string
  reason?: string
}

export type ChecklistStatus = 'pass' | 'fail' | 'warn' | 'info'

/** A sentence, or one with the values of its placeholders. Addresses and code stand between backticks. */
export type ChecklistLine = string | { text: string; vars: Record<string, string | number> }

export interface LaunchChecklistItem {
  id: string
  label: string
  status: string
  lines?: ChecklistLine[]
  detail?: string
}

export interface LaunchChecklist {
  overall?: string
  counts?: Figures<ChecklistStatus>
  checkedAt?: string
  deploy?: Deploy
  categories?: { category: string; items: LaunchChecklistItem[] }[]
}
