/** The brand's words for those who keep the sites that web channels show. */
export { default as webChannelGuide } from '../../buildAssets/web-channel-help.pdf?url'
