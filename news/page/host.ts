/**
 * Sends messages to the host app: when the user taps something that the host handles, and when
 * an article has been shown.
 */
import { PHONE_TYPE, page } from './state'

interface ShareRequest {
  /** A short text about the article. `brief` and `title` are percent-encoded, then converted to Base64. */
  brief: string
  /** The path of the link. The host adds the address of its web site. */
  hrefText: string
  title: string
  pic: string
  /**
   * 2 if the page has an element of class `analyst_detail_news`, which neither of the two news pages has. So always 1.
   */
  type: 1 | 2
}

interface HostMessages {
  pageOver: { isOver: boolean; newsId: string | number }
  PreviewImg: { imgList: string[]; index: number }
  WriterDetail: { id: string; type: number }
  TopicDetail: { id: string }
  stockDetail: { id: string; mainType: string; symbol: string }
  fontSizeNews: null
  calendarTop: null
  shearDetail: ShareRequest
  /** `shearUrl` is a picture of the opinion card: a PNG image as a `data:` URL. */
  shearAnalyst: ShareRequest & { shearUrl: string }
  /** `type` is 1 to add the article to the user's collection, and 2 to remove it. */
  collectionNews: { id: string; type: 1 | 2 }
  commentDetail: { id: string }
}

interface HostBridge {
  webkit?: { messageHandlers: Record<string, { postMessage(text: string): void }> }
  nativeMethod?: Record<string, (text: string) => void>
}

/** Sends a message to the host. Looks up the host's bridge each time, because the host may inject it at any moment. */
export function doNativeMethod<Type extends keyof HostMessages>(type: Type, payload: HostMessages[Type]): void {
  const bridge = window as HostBridge
  const text = JSON.stringify(payload)
  if (page.phoneType === PHONE_TYPE.IOS) bridge.webkit!.messageHandlers[type]!.postMessage(text)
  else if (page.phoneType === PHONE_TYPE.ANDROID) bridge.nativeMethod![type]!(text)
}
