export default function Emoji() {
  return null
}
