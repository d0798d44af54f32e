/** Under which the page keeps the notification preferences that the main process told it. */
export const NOTIFICATION_PREFERENCES_QUERY_KEY = ['notification-preferences']
