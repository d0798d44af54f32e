import { useNavigate } from '@tanstack/react-router'
import { detach } from '../../../base/error-reporting/detach.ts'
import { trackEntityLinkClicked } from '../chat-events.ts'
import type { LinkRoute } from './classify-link.ts'
import { openOutside } from '../../../base/navigation/web-address.ts'

/** Answers with what takes the user where a link leads: to a page of this window, or to the browser. */
export function useFollowLink(): (route: LinkRoute) => void {
  const navigate = useNavigate()
  return (route) => {
    if (route.kind === 'local') {
      trackEntityLinkClicked({ route_kind: 'local', target: route.to })
      detach(navigate('params' in route ? { to: route.to, params: route.params } : { to: route.to }), 'follow a link')
    } else if (route.kind === 'remote') {
      trackEntityLinkClicked({ route_kind: 'remote', entity_type: route.entityType ?? 'other' })
      openOutside(route.url)
    }
  }
}
