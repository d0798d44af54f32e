import { useCallback, useState, type Dispatch, type SetStateAction } from 'react'

/**
 * A state that follows an input: each new input decides it anew, and between two of them it is the component's own.
 * `follow` also gets the state so far, so that it can keep it.
 */
export function useFollowingState<State, Input>(
  input: Input,
  follow: (input: Input, current?: State) => State
): [State, Dispatch<SetStateAction<State>>] {
  // Both are one state. React may replay an older update after the input was followed, and then it has to be followed again.
  const [held, setHeld] = useState(() => ({ input, state: follow(input) }))
  let { state } = held
  if (!Object.is(held.input, input)) {
    state = follow(input, state)
    setHeld({ input, state })
  }

  const setState = useCallback((next: SetStateAction<State>) => {
    setHeld((current) => {
      const state = next instanceof Function ? next(current.state) : next
      return Object.is(state, current.state) ? current : { ...current, state }
    })
  }, [])
  return [state, setState]
}
