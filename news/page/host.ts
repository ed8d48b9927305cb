/** The way to the host app: one named message for each thing a reader does, and one at the end of a render. */
import { PHONE_TYPE, page } from './state'

interface ShareRequest {
  /** Base64 of the percent-encoded text, as `title` is. */
  brief: string
  /** The link's path, to which the app adds its web site. */
  hrefText: string
  title: string
  pic: string
  /** Always 1, also for an opinion. */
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
  /** `shearUrl` is a picture of the opinion's card: a PNG as a `data:` address. */
  shearAnalyst: ShareRequest & { shearUrl: string }
  /** `type` 1 adds to the collection, 2 takes out of it. */
  collectionNews: { id: string; type: 1 | 2 }
  commentDetail: { id: string }
}

interface HostBridge {
  webkit?: { messageHandlers: Record<string, { postMessage(text: string): void }> }
  nativeMethod?: Record<string, (text: string) => void>
}

/** The host injects its bridge when it likes, so it is looked up for each message. */
export function doNativeMethod<Type extends keyof HostMessages>(type: Type, payload: HostMessages[Type]): void {
  const host = window as HostBridge
  const text = JSON.stringify(payload)
  if (page.phoneType === PHONE_TYPE.IOS) host.webkit!.messageHandlers[type]!.postMessage(text)
  else if (page.phoneType === PHONE_TYPE.ANDROID) host.nativeMethod![type]!(text)
}
