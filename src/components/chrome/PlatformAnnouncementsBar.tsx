export interface PlatformAnnouncementsBarProps {
  hidden?: boolean
}

export const PlatformAnnouncementsBar = ({ hidden: _hidden = false }: PlatformAnnouncementsBarProps) => null
