import { useState, type Dispatch, type SetStateAction } from 'react'

/**
 * A state that follows an input: each new input decides it anew, and between two of them it is the component's own.
 * `follow` also gets the state so far, so that it can keep it.
 */
export function useFollowingState<State, Input>(
  input: Input,
  follow: (input: Input, current?: State) => State
): [State, Dispatch<SetStateAction<State>>] {
  const [state, setState] = useState(() => follow(input))
  const [followed, setFollowed] = useState(() => input)
  if (!Object.is(followed, input)) {
    setFollowed(() => input)
    setState(follow(input, state))
  }
  return [state, setState]
}
