/*
 * Draws the form fields of the kit in one grid, each controlled by state of the page: a field gets
 * its value and hands changes back through its setter. Some states feed several fields on purpose
 * of comparison: the project name also fills the multi-line and the disabled field, the priority
 * drives both the select and the radio buttons, and one boolean drives both the switch and the
 * checkbox. Changing one of these therefore moves its partners too.
 */
import { useState } from 'react'
import { CodeField } from '../kit/components/fields/CodeField'
import { ComboBox } from '../kit/components/fields/ComboBox'
import { CheckboxField, ColorField, RadioField, SliderField, StarsField, Steps, SwitchField } from '../kit/components/fields/choices'
import { DateField } from '../kit/components/fields/DateField'
import { FileField, PictureField } from '../kit/components/fields/FileField'
import { NumberField } from '../kit/components/fields/NumberField'
import { MultiSelect, Select } from '../kit/components/fields/Select'
import { TextField } from '../kit/components/fields/TextField'
import { DurationField, TimeField } from '../kit/components/fields/TimeField'
import { EyeIcon } from '../kit/icons'

/**
 * The label doubles as the id, so names have to stay distinct. The select stores the id, while the
 * combo box filters this same list by label: typing 'کر' suggests 'کرج' and 'کرمان', and an empty
 * input matches all of them.
 */
const cities = ['تهران', 'اصفهان', 'شیراز', 'تبریز', 'مشهد', 'کرج', 'رشت', 'یزد', 'کرمان', 'اهواز', 'قم', 'ساری', 'همدان', 'اراک'].map(
  (label) => ({
    id: label,
    label,
  }),
)
/**
 * Shared by the select, the multi-select and the radio buttons. The starting values 'normal',
 * 'high' and 'low' below refer to these ids, so a renamed id must be changed there as well.
 */
const priorities = [
  { id: 'high', label: 'زیاد' },
  { id: 'normal', label: 'معمولی', description: 'بیشتر کارها' },
  { id: 'low', label: 'کم' },
]

export default function Fields() {
  const [text, setText] = useState('گزارش هفتگی')
  const [nick, setNick] = useState('')
  // Starts empty and goes to a field with both required and showError, whereas the name field is
  // required without showError.
  const [empty, setEmpty] = useState('')
  const [password, setPassword] = useState('secret')
  // A string of bare digits; the grouping by three and the unit are props of the field and no part
  // of this value.
  const [amount, setAmount] = useState('1250000')
  // Sixteen digits, exactly the maxLength of its field, which makes four groups of four.
  const [card, setCard] = useState('6037991234567890')
  // Null stands for no choice yet; the priority below starts with a choice instead.
  const [city, setCity] = useState<string | null>(null)
  const [priority, setPriority] = useState<string | null>('normal')
  const [many, setMany] = useState<readonly string[]>(['high', 'low'])
  const [free, setFree] = useState('')
  // Months count from zero in Date.UTC, so 2 is March: this is 21 March 2026, 08:00 UTC. The field
  // with hasTime starts half an hour later on the same day.
  const [day, setDay] = useState<number | null>(Date.UTC(2026, 2, 21, 8))
  const [moment, setMoment] = useState<number | null>(Date.UTC(2026, 2, 21, 8, 30))
  const [time, setTime] = useState<number | null>(510)
  const [length, setLength] = useState<number | null>(5_400_000)
  const [isOn, setOn] = useState(true)
  const [stars, setStars] = useState<number | null>(4)
  const [color, setColor] = useState<string | null>('#43a047')
  const [part, setPart] = useState(40)
  const [file, setFile] = useState<File | null>(null)
  const [picture, setPicture] = useState<File | null>(null)
  return (
    <div className="mx-auto grid max-w-5xl gap-x-6 gap-y-1 tablet:grid-cols-2 laptop:grid-cols-3">
      <TextField label="نام پروژه" value={text} onChange={setText} hint="همه این نام را می‌بینند" required testId="name" />
      <TextField label="توضیح کوتاه" value={empty} onChange={setEmpty} required showError />
      <TextField label="نام کاربری" value={nick} onChange={setNick} prefix="tavrune.ir/" isLatin allowed={/\w/} testId="nick" />
      <TextField label="رمز" type="password" value={password} onChange={setPassword} />
      <NumberField label="مبلغ" value={amount} onChange={setAmount} groupBy={3} unit="ریال" testId="amount" />
      <CodeField label="شماره کارت" value={card} onChange={setCard} groupBy={4} maxLength={16} />
      <Select label="شهر" options={cities} value={city} onChange={setCity} testId="city" />
      <Select label="اولویت" options={priorities} value={priority} onChange={setPriority} />
      <MultiSelect label="برچسب‌ها" options={priorities} value={many} onChange={setMany} testId="many" />
      <ComboBox
        label="مکان"
        value={free}
        onChange={setFree}
        suggest={async (typed) => cities.filter(({ label }) => label.includes(typed))}
        testId="place"
      />
      <DateField label="تاریخ" value={day} onChange={setDay} testId="date" />
      <DateField label="تاریخ و ساعت" value={moment} onChange={setMoment} hasTime />
      <TimeField label="ساعت" value={time} onChange={setTime} />
      <DurationField label="مدت" value={length} onChange={setLength} units={['hours', 'minutes']} />
      <SliderField label="پیشرفت" value={part} onChange={setPart} />
      <SwitchField label="اعلان‌ها" hint="برای پیام‌های تازه" value={isOn} onChange={setOn} />
      <CheckboxField label="با قوانین موافقم" value={isOn} onChange={setOn} />
      <RadioField label="چه کسی ببیند؟" options={priorities} value={priority} onChange={setPriority} />
      <StarsField label="امتیاز" value={stars} onChange={setStars} />
      <ColorField label="رنگ" value={color} onChange={setColor} />
      <FileField label="پیوست" value={file} onChange={setFile} />
      <PictureField label="عکس گروه" value={picture} onChange={setPicture} />
      <TextField label="متن" lines={3} value={text} onChange={setText} end={<EyeIcon className="w-5" />} />
      <TextField label="غیرفعال" value={text} onChange={setText} disabled />
      <div className="pt-6 tablet:col-span-2">
        <Steps names={['مشخصات', 'اعضا', 'دسترسی‌ها']} current={1} />
      </div>
    </div>
  )
}
