/** A reaction that can be given to a message. `animationName` names its moving picture, where there is one. */
export interface ReactionEmoji {
  /**
   * The first entry of `names`: "+1 thumbsup" gives the id "+1".
   */
  id: string
  /**
   * Split at single spaces, so no name may contain one; words within a name are joined by "_" or
   * "-".
   */
  names: readonly string[]
  /**
   * The characters just as the row writes them. A variation selector written there is kept, and
   * appears in `image` too.
   */
  native: string
  /** Code points in lower-case hexadecimal. */
  image: string
  /**
   * Also the name of the file in the `animated` folder, without its ending.
   */
  animationName?: string
}

/**
 * `build.mjs` reads the calls of this function as text, with a pattern that wants single quotes,
 * one space after each comma and all three arguments on one line. A row written in another way
 * still works here, but the script makes no moving picture for it. Rows with two arguments are
 * passed over there on purpose, since they name no picture.
 */
const row = (native: string, names: string, animationName?: string): ReactionEmoji => {
  const list = names.split(' ')
  // Spreading a string goes by code points, not by UTF-16 units: "👍" gives the single "1f44d"
  // instead of two surrogates. No leading zeros are added.
  const image = [...native].map((character) => character.codePointAt(0)!.toString(16)).join('-')
  // Spreading undefined adds nothing, so a row without a moving picture lacks the key altogether.
  return { id: list[0]!, names: list, native, image, ...(animationName && { animationName }) }
}

/** In the order of the picker; the first six are the quick ones. */
export const reactionEmojis: readonly ReactionEmoji[] = [
  row('👍', '+1 thumbsup', 'Thumbs Up'),
  row('👎', '-1 thumbsdown', 'Thumbs Down'),
  row('❤️', 'heart', 'Heart'),
  row('🙏', 'pray', 'Folded Hands'),
  row('😍', 'heart_eyes', 'Smiling Face With Hearts'),
  row('🤬', 'face_with_symbols_on_mouth serious_face_with_symbols_covering_mouth', 'Face With Symbols On Mouth'),
  row('😁', 'grin', 'Grinning Face With Smiling Eyes'),
  row('🔥', 'fire', 'Fire'),
  row('🥰', 'smiling_face_with_3_hearts'),
  row('👏', 'clap', 'Clapping Hands'),
  row('🎉', 'tada', 'Party Popper'),
  row('🤩', 'star-struck grinning_face_with_star_eyes', 'Star Struck'),
  row('🤮', 'face_vomiting face_with_open_mouth_vomiting', 'Face Vomiting'),
  row('😦', 'frowning'),
  row('🥴', 'woozy_face', 'Woozy Face'),
  row('🤣', 'rolling_on_the_floor_laughing', 'Rolling On The Floor Laughing'),
  row('🏆', 'trophy', 'Trophy'),
  row('💔', 'broken_heart', 'Broken Heart'),
  row('🤨', 'face_with_raised_eyebrow face_with_one_eyebrow_raised', 'Face With Raised Eyebrow'),
  row('😴', 'sleeping'),
  row('😭', 'sob', 'Loudly Crying Face'),
  row('🤓', 'nerd_face', 'Nerd Face'),
  row('👻', 'ghost', 'Ghost'),
  row('👀', 'eyes', 'Eyes'),
  row('😇', 'innocent'),
  row('😨', 'fearful', 'Fearful Face'),
  row('🤝', 'handshake', 'Handshake'),
  row('🤗', 'hugging_face', 'Hugging Face'),
  row('😜', 'stuck_out_tongue_winking_eye', 'Winking Face With Tongue'),
  row('🗿', 'moyai', 'Moai'),
  row('😎', 'sunglasses', 'Smiling Face With Sunglasses'),
  row('🤷', 'shrug'),
  row('😡', 'rage'),
  row('😒', 'unamused', 'Unamused Face'),
  row('🤔', 'thinking_face', 'Thinking Face'),
  row('😐', 'neutral_face', 'Neutral Face'),
  row('🤯', 'exploding_head shocked_face_with_exploding_head', 'Exploding Head'),
  row('🙌', 'raised_hands', 'Raising Hands'),
  row('🥺', 'pleading_face', 'Pleading Face'),
  row('🧐', 'face_with_monocle', 'Face With Monocle'),
  row('😤', 'triumph', 'Sneezing Face'),
  row('😢', 'cry', 'Crying Face'),
  row('🤓', 'nerd_face', 'Nerd Face'),
  row('💪', 'muscle', 'Flexed Biceps'),
  row('👆', 'point_up_2', 'Backhand Index Pointing Up'),
  row('👋', 'wave', 'Waving Hand'),
  row('🤷', 'shrug', 'Man Shrugging'),
  row('😂', 'joy', 'Face With Tears Of Joy'),
  row('🆒', 'cool', 'Cool Button'),
  row('❌', 'cross_mark', 'Cross Mark'),
  row('✅', 'check_mark_button', 'Check Mark Button'),
]
