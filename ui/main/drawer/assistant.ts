/*
 * Looks a peer up by user name, sends it the start command and moves to its conversation,
 * reporting a failed search.
 */
import { Api } from '../../../api'
import { answerNow } from '../../../app/account/online'
import { sendText } from '../../../app/chat/send'
import { tellFailure } from '../../../app/failures'
import { tell } from '../../../app/notices'
import { reportScreenView } from '../../../app/start/metrics'

/** Greets the brand's assistant and opens the chat with it. */
export async function openPersonalAssistant(userName: string, navigate: (path: string) => unknown): Promise<void> {
  reportScreenView('personal_assistant')
  try {
    // The match must be exact, case included; without one, a notice is shown and nothing is sent.
    const found = (await answerNow(Api.findPeers(userName))).find(({ peerInfo }) => peerInfo.userName === userName)
    if (!found) return tell('sidebar.recents.noSearchResult')
    const { peer } = found.peerInfo
    sendText({ peer }, '/start')
    // Navigation does not wait for the message.
    navigate(`/im/${peer.key}`)
  } catch (error) {
    tellFailure(error)
  }
}
