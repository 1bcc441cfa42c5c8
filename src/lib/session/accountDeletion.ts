/** How far the deletion of an account has come, as the API tells it. */
export interface AccountDeletionStatus {
  /** Deletion was accepted and runs. */
  readonly pending?: boolean
  /** The account is gone. */
  readonly completed?: boolean
  /** The session that asked was signed out on the server. */
  readonly signedOut?: boolean
  /** Deletion stopped and needs the user. */
  readonly needsAttention?: boolean
  readonly message?: string
  /** Lets the status be asked for without a session. */
  readonly deletionStatusToken?: string
}
