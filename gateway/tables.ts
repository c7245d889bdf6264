/** What came later, and is added to the tables of an older gateway. */
export const columns = [
  // Bytes that a client has to read once it has unpacked them.
  ['messages', 'size INTEGER NOT NULL DEFAULT 0'],
  ['changes', 'size INTEGER NOT NULL DEFAULT 0'],
  // Only who had somebody's phone number before is shown it.
  ['relations', 'has_number INTEGER NOT NULL DEFAULT 0', 'UPDATE relations SET has_number = is_contact'],
  ['users', 'password BLOB'],
] as const

// What the gateway remembers. Records of the protocol (avatars, contents, settings) are stored in their wire form.
// Peers: a private chat is one row of messages for both sides, under the key "u<smaller id>:<larger id>"; a group's is "g<id>".
export const tables = `
CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS users (
  id INTEGER PRIMARY KEY AUTOINCREMENT, hash INTEGER NOT NULL, phone TEXT UNIQUE, name TEXT NOT NULL, surname TEXT, nick TEXT UNIQUE COLLATE NOCASE,
  about TEXT, sex TEXT, avatar BLOB, ext BLOB, languages TEXT NOT NULL DEFAULT '[]', time_zone TEXT, verified TEXT, email TEXT,
  is_bot INTEGER NOT NULL DEFAULT 0, is_deleted INTEGER NOT NULL DEFAULT 0, created INTEGER NOT NULL, last_seen INTEGER NOT NULL DEFAULT 0,
  seq INTEGER NOT NULL DEFAULT 0);

-- The brands with which somebody has a wallet too.
CREATE TABLE IF NOT EXISTS other_wallets (user INTEGER NOT NULL, brand TEXT NOT NULL, PRIMARY KEY (user, brand)) WITHOUT ROWID;

-- The keys that clients agreed with the gateway.
CREATE TABLE IF NOT EXISTS keys (id INTEGER PRIMARY KEY AUTOINCREMENT, auth INTEGER NOT NULL UNIQUE, key BLOB NOT NULL);
-- A login belongs to such a key.
CREATE TABLE IF NOT EXISTS logins (
  id INTEGER PRIMARY KEY AUTOINCREMENT, auth INTEGER NOT NULL UNIQUE, user INTEGER NOT NULL, app INTEGER NOT NULL, device TEXT NOT NULL,
  started INTEGER NOT NULL, ended INTEGER NOT NULL DEFAULT 0);
CREATE INDEX IF NOT EXISTS logins_of_user ON logins (user, ended);

-- What a user knows of another: contact, own name for them, block.
CREATE TABLE IF NOT EXISTS relations (
  user INTEGER NOT NULL, other INTEGER NOT NULL, is_contact INTEGER NOT NULL DEFAULT 0, is_blocked INTEGER NOT NULL DEFAULT 0,
  name TEXT, surname TEXT, PRIMARY KEY (user, other)) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS relations_back ON relations (other);

CREATE TABLE IF NOT EXISTS groups (
  id INTEGER PRIMARY KEY AUTOINCREMENT, hash INTEGER NOT NULL, type TEXT NOT NULL, title TEXT NOT NULL, about TEXT, avatar BLOB, ext BLOB,
  owner INTEGER NOT NULL, parent INTEGER, access_in_parent INTEGER NOT NULL DEFAULT 0, short_name TEXT UNIQUE COLLATE NOCASE, settings BLOB NOT NULL,
  verified TEXT, account TEXT, meet TEXT, text_hidden INTEGER NOT NULL DEFAULT 0, invite TEXT NOT NULL UNIQUE, integration TEXT NOT NULL,
  counter INTEGER NOT NULL DEFAULT 0, created INTEGER NOT NULL, is_deleted INTEGER NOT NULL DEFAULT 0);
CREATE INDEX IF NOT EXISTS groups_of_parent ON groups (parent);
CREATE TABLE IF NOT EXISTS members (
  grp INTEGER NOT NULL, user INTEGER NOT NULL, inviter INTEGER NOT NULL, date INTEGER NOT NULL,
  is_admin INTEGER NOT NULL DEFAULT 0, is_guest INTEGER NOT NULL DEFAULT 0, is_moderator INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (grp, user)) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS members_of_user ON members (user);
CREATE TABLE IF NOT EXISTS banned (grp INTEGER NOT NULL, user INTEGER NOT NULL, PRIMARY KEY (grp, user)) WITHOUT ROWID;

-- audience: 0 everybody; 1 sender, receiver and administrators; 2 sender and receiver.
CREATE TABLE IF NOT EXISTS messages (
  chat TEXT NOT NULL, rid INTEGER NOT NULL, date INTEGER NOT NULL, sender INTEGER NOT NULL, content BLOB NOT NULL,
  kind TEXT NOT NULL, data_type TEXT, text TEXT NOT NULL DEFAULT '', has_link INTEGER NOT NULL DEFAULT 0,
  parent INTEGER, quote BLOB, ext BLOB, audience INTEGER NOT NULL DEFAULT 0, receiver INTEGER,
  edited INTEGER, is_archived INTEGER NOT NULL DEFAULT 0, is_deleted INTEGER NOT NULL DEFAULT 0);
CREATE UNIQUE INDEX IF NOT EXISTS messages_by_rid ON messages (chat, rid);
CREATE UNIQUE INDEX IF NOT EXISTS messages_by_date ON messages (chat, date);
CREATE INDEX IF NOT EXISTS messages_by_parent ON messages (chat, parent) WHERE parent IS NOT NULL;
-- Deleted for one side only.
CREATE TABLE IF NOT EXISTS hidden (chat TEXT NOT NULL, rid INTEGER NOT NULL, user INTEGER NOT NULL, PRIMARY KEY (chat, rid, user)) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS reactions (
  id INTEGER PRIMARY KEY, chat TEXT NOT NULL, rid INTEGER NOT NULL, code TEXT NOT NULL, user INTEGER NOT NULL, UNIQUE (chat, rid, code, user));
CREATE TABLE IF NOT EXISTS seen (chat TEXT NOT NULL, rid INTEGER NOT NULL, user INTEGER NOT NULL, date INTEGER NOT NULL, PRIMARY KEY (chat, rid, user)) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS views (chat TEXT NOT NULL, rid INTEGER NOT NULL, user INTEGER NOT NULL, PRIMARY KEY (chat, rid, user)) WITHOUT ROWID;

-- One side's place in a chat.
CREATE TABLE IF NOT EXISTS dialogs (
  user INTEGER NOT NULL, chat TEXT NOT NULL, is_group INTEGER NOT NULL, peer INTEGER NOT NULL, read INTEGER NOT NULL DEFAULT 0, received INTEGER NOT NULL DEFAULT 0,
  cleared INTEGER NOT NULL DEFAULT 0, is_gone INTEGER NOT NULL DEFAULT 0, is_archived INTEGER NOT NULL DEFAULT 0, favourite INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (user, chat)) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS dialogs_of_chat ON dialogs (chat);

-- The change log: every account counts its own changes; one change that concerns many stands once.
CREATE TABLE IF NOT EXISTS changes (id INTEGER PRIMARY KEY AUTOINCREMENT, header INTEGER NOT NULL, body BLOB NOT NULL, date INTEGER NOT NULL, users TEXT NOT NULL, groups TEXT NOT NULL);
CREATE TABLE IF NOT EXISTS log (user INTEGER NOT NULL, seq INTEGER NOT NULL, change INTEGER NOT NULL, PRIMARY KEY (user, seq)) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS log_of_change ON log (change);
-- Answers to requests that a client may send again.
CREATE TABLE IF NOT EXISTS answers (user INTEGER NOT NULL, header INTEGER NOT NULL, rid INTEGER NOT NULL, answer BLOB NOT NULL, PRIMARY KEY (user, header, rid)) WITHOUT ROWID;

CREATE TABLE IF NOT EXISTS files (id INTEGER PRIMARY KEY, hash INTEGER NOT NULL, owner INTEGER NOT NULL, name TEXT NOT NULL DEFAULT '', size INTEGER NOT NULL, is_ready INTEGER NOT NULL DEFAULT 0);
CREATE TABLE IF NOT EXISTS parts (file INTEGER NOT NULL, part INTEGER NOT NULL, PRIMARY KEY (file, part)) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS parameters (user INTEGER NOT NULL, key TEXT NOT NULL, value TEXT NOT NULL, PRIMARY KEY (user, key)) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS stickers (id INTEGER PRIMARY KEY, hash INTEGER NOT NULL, pack BLOB NOT NULL);
CREATE TABLE IF NOT EXISTS own_stickers (user INTEGER NOT NULL, pack INTEGER NOT NULL, place INTEGER NOT NULL, PRIMARY KEY (user, pack)) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS divisions (id INTEGER PRIMARY KEY, level INTEGER NOT NULL, parent INTEGER, value TEXT NOT NULL);

-- Money in whole rials. An account belongs to a user, or to a group in a user's hands.
CREATE TABLE IF NOT EXISTS accounts (
  number TEXT PRIMARY KEY, user INTEGER NOT NULL, grp INTEGER, balance INTEGER NOT NULL DEFAULT 0, description TEXT NOT NULL, is_closed INTEGER NOT NULL DEFAULT 0) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS accounts_of_user ON accounts (user);
CREATE TABLE IF NOT EXISTS transactions (
  id INTEGER PRIMARY KEY AUTOINCREMENT, account TEXT NOT NULL, rid INTEGER, date INTEGER NOT NULL, type TEXT NOT NULL, state TEXT NOT NULL, amount INTEGER NOT NULL,
  balance INTEGER NOT NULL, text TEXT NOT NULL, reference TEXT NOT NULL, payer INTEGER NOT NULL, payee INTEGER NOT NULL, voucher TEXT);
CREATE INDEX IF NOT EXISTS transactions_of_account ON transactions (account, date);
CREATE INDEX IF NOT EXISTS transactions_of_reference ON transactions (reference);
CREATE TABLE IF NOT EXISTS charges (token TEXT PRIMARY KEY, account TEXT NOT NULL, amount INTEGER NOT NULL, callback TEXT NOT NULL) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS vouchers (
  reference TEXT PRIMARY KEY, user INTEGER NOT NULL, account TEXT NOT NULL, created INTEGER NOT NULL, status TEXT NOT NULL DEFAULT 'ACTIVE', terms BLOB NOT NULL) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS identities (
  user INTEGER PRIMARY KEY, first TEXT NOT NULL DEFAULT '', last TEXT NOT NULL DEFAULT '', code TEXT NOT NULL DEFAULT '', sheba TEXT NOT NULL DEFAULT '',
  card TEXT NOT NULL DEFAULT '', step TEXT NOT NULL DEFAULT '', token TEXT NOT NULL DEFAULT '');
`
