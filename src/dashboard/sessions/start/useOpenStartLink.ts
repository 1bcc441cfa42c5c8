import { useNavigate } from 'react-router'
import { parseUrl } from '@/lib/links/parseUrl'
import { LINK_BASE } from '../sessionRooms'

/** Start links lead to the public site. This opens their path on the site where the page runs. */
export function useOpenStartLink(): (link: string) => void {
  const navigate = useNavigate()
  return (link) => {
    const url = parseUrl(link, LINK_BASE)
    if (url)
      void navigate({ pathname: url.pathname.replace(/^\/*/, '/'), search: url.search, hash: url.hash })
  }
}
