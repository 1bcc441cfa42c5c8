import { useNavigate } from 'react-router'
import { parseUrl } from '@/lib/links/parseUrl'
import { LINK_BASE } from '../sessionRooms'

/** Start links name the public site; this page, wherever it runs, opens them itself. */
export function useOpenStartLink(): (link: string) => void {
  const navigate = useNavigate()
  return (link) => {
    const url = parseUrl(link, LINK_BASE)
    if (url)
      void navigate({ pathname: url.pathname.replace(/^\/*/, '/'), search: url.search, hash: url.hash })
  }
}
