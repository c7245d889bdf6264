import { DateFormatter } from '@internationalized/date'

// Calendars read their months and days aloud as browsers write them in Persian: "1405 Dey 11, Friday". People say "Friday 11 Dey 1405".

const { format } = DateFormatter.prototype

DateFormatter.prototype.format = function (value) {
  return format
    .call(this, value)
    .replace(/^([۰-۹]{4}) (\S+) ([۰-۹]+), (\S+)$/, '$4 $3 $2 $1')
    .replace(/^([۰-۹]{4}) (\S+)$/, '$2 $1')
}
