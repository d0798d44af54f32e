/** Does work that no request waits for. Its failure is logged: uncaught, it would end the backend, and the app with it. */
export function unattended(work: string, act: () => void | Promise<void>): void {
  const attempt = async () => {
    try {
      await act()
    } catch (error) {
      console.error(`The backend could not ${work}:`, error)
    }
  }
  void attempt()
}
