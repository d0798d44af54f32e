/*
 * Binds the backend's hooks to the page's query cache and the desktop transport. Errors and toasts
 * go to the console only.
 */
import { createApiClient } from './hooks/create-api-client.ts'
import { queryClient } from './query-client.ts'
import { createDesktopFetch } from './transport/desktop-fetch.ts'
import { API_BASE_URL } from './transport/desktop-host.ts'

/** The hooks of the backend's services, which read and write through the page's cache. */
export const apiClient = createApiClient({
  baseUrl: API_BASE_URL,
  queryClient,
  fetch: createDesktopFetch(),
  onResponse(response) {
    // A 401 is only logged; the response goes on unchanged, and nothing here signs the user out.
    if (response.status === 401) console.warn('Authentication failed')
    return response
  },
  logError: (error, context) => console.error('API Error:', error, context),
  toast(notification) {
    if (notification.error) console.error('API Toast Error:', notification)
    else console.log('API Toast:', notification)
  }
})
