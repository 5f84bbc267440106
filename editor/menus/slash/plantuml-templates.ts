/**
 * Holds a fixed list of PlantUML sources, each with an id and a name in two languages. The list is
 * built once, when the module loads, and the style lines in plain are copied into the sequence and
 * class sources at that moment. Each source is a complete document with its own opening and
 * closing directive, so it can be used without anything added. The array is readonly to the type
 * checker, but the fields of an entry are not, and a change to one would be seen by everyone who
 * imports the list.
 */
interface PlantumlTemplate {
  id: string
  /** In Chinese. */
  label: string
  /**
   * Required beside label, so an entry with only one of the names fails type checking. For the
   * five 4+1 views both names start with the view, as in "Logical view · Class diagram", and the
   * source repeats it in its title line. That title is separate text: renaming a view here does
   * not change what the diagram shows.
   */
  english: string
  code: string
}

/**
 * Shared by the sequence and class entries; the others keep PlantUML's own look or set their own.
 * It lets the background behind the picture show through and drops the shadows. It ends without a
 * line break because the templates have one after the placeholder. It has to stand above the
 * array, which reads it while being built: a const read before its declaration has run throws a
 * ReferenceError.
 */
const plain = `skinparam backgroundColor transparent
skinparam shadowing false`

/** A document to start from for each kind of PlantUML diagram. */
export const plantumlTemplates: readonly PlantumlTemplate[] = [
  {
    id: "sequence",
    label: "时序图",
    english: "Sequence diagram",
    code: `@startuml
${plain}
actor Traveller
participant App
participant Museum
database Journal

Traveller -> App : Plan a visit
App -> Museum : Are there tickets?
alt Tickets left
  Museum --> App : Two for this morning
  App -> Journal : Save the plan
  App --> Traveller : See you at ten
else Sold out
  Museum --> App : None today
  App --> Traveller : Try tomorrow
  note right of Traveller : The park is open
end
@enduml`,
  },
  {
    id: "class",
    label: "逻辑视图 · 类图",
    english: "Logical view · Class diagram",
    code: `@startuml
title Logical view (4+1)
${plain}
skinparam roundCorner 8
hide empty members

class Journey {
  title : String
  start : Date
}
class Place {
  name : String
  kind : PlaceKind
}
class Route {
  minutes : Integer
}
class Entry {
  text : String
}
class Photo {
  file : String
}
enum PlaceKind {
  MUSEUM
  PARK
  HARBOUR
}

Journey "1" --> "1..*" Place
Place "2" -- "0..*" Route
Journey "1" *-- "0..*" Entry
Entry "1" --> "0..*" Photo
Place --> PlaceKind
@enduml`,
  },
  {
    id: "usecase",
    label: "场景视图 · 用例图",
    english: "Scenario view · Use case diagram",
    code: `@startuml
title Scenario view (4+1)
left to right direction
actor Traveller
actor Friend

rectangle "Travel journal" {
  usecase "Plan a walk" as Plan
  usecase "Write an entry" as Write
  usecase "Add a picture" as Picture
  usecase "Share a journey" as Share
  usecase "Read a journey" as Read
}

Traveller --> Plan
Traveller --> Write
Traveller --> Share
Friend --> Read
Write ..> Picture : <<include>>
@enduml`,
  },
  {
    id: "activity",
    label: "进程视图 · 活动图",
    english: "Process view · Activity diagram",
    code: `@startuml
title Process view (4+1)
start
:Leave the station;
if (Is it raining?) then (yes)
  :Visit the museum;
  :Drink a coffee;
else (no)
  :Walk to the harbour;
  :Take the ferry;
endif
:Write the journal;
stop
@enduml`,
  },
  {
    id: "component",
    label: "开发视图 · 组件图",
    english: "Development view · Component diagram",
    code: `@startuml
title Development view (4+1)

package "Window" {
  [Editor]
  [Map]
}
package "Services" {
  [Journal]
  [Search]
}
package "Storage" {
  [Files]
  [Index]
}

[Editor] --> [Journal] : edits
[Map] --> [Journal] : places
[Journal] --> [Files] : read and write
[Search] --> [Index] : SQL
[Editor] --> [Search] : queries
@enduml`,
  },
  {
    id: "state",
    label: "状态图",
    english: "State diagram",
    code: `@startuml
[*] --> Planned
Planned --> Packed : choose a date
Packed --> Travelling : leave home
Travelling --> Resting : sit down
Resting --> Travelling : go on
Travelling --> Writing : evening
Writing --> Finished : last page
Finished --> [*]
@enduml`,
  },
  {
    id: "object",
    label: "对象图",
    english: "Object diagram",
    code: `@startuml
object Spring {
  title = "Spring in the city"
  days = 3
}
object Harbour {
  name = "Harbour"
  rating = 5
}
object Evening {
  text = "Music on the pier"
  words = 420
}

Spring o-- Harbour
Spring o-- Evening
Harbour -- Evening
@enduml`,
  },
  {
    id: "deployment",
    label: "物理视图 · 部署图",
    english: "Physical view · Deployment diagram",
    code: `@startuml
title Physical view (4+1)

node "Laptop" {
  artifact "Journal app"
}
node "Phone" {
  artifact "Camera app"
}
node "Home server" {
  artifact "Photo service"
  database "Pictures" as Pictures
}
cloud "Map service" as Maps

"Journal app" --> "Photo service" : HTTPS
"Camera app" --> "Photo service" : uploads
"Photo service" --> Pictures : files
"Journal app" --> Maps : map tiles
@enduml`,
  },
  {
    id: "timing",
    label: "时间图",
    english: "Timing diagram",
    code: `@startuml
robust "Traveller" as Traveller
concise "Weather" as Weather

@0
Traveller is Sleeping
Weather is Rain

@2
Traveller is Eating

@3
Traveller is Walking
Weather is Clouds

@6
Traveller is Resting
Weather is Sun

@8
Traveller is Walking

@10
Traveller is Writing
Weather is Night
@enduml`,
  },
  {
    id: "gantt",
    label: "甘特图",
    english: "Gantt chart",
    code: `@startgantt
title A journey in five steps
Project starts 2026-04-06
[Choose the places] lasts 3 days
[Book the train] lasts 1 day
[Book the train] starts at [Choose the places]'s end
[Walk through the city] lasts 4 days
[Walk through the city] starts at [Book the train]'s end
[Sort the pictures] lasts 2 days
[Sort the pictures] starts at [Walk through the city]'s end
[Write the journal] lasts 5 days
[Write the journal] starts at [Walk through the city]'s end
[Journal is printed] happens at [Write the journal]'s end
@endgantt`,
  },
  {
    id: "chronology",
    label: "时间线",
    english: "Timeline",
    code: `@startgantt
title Four days in the city
Project starts 2026-04-06
[Arrival] happens 2026-04-06
[Old town] happens 2026-04-07
[Harbour] happens 2026-04-08
[Night train] happens 2026-04-09
@endgantt`,
  },
  {
    id: "mindmap",
    label: "思维导图",
    english: "Mind map",
    code: `@startmindmap
* City walk
** Sights
*** Market hall
*** Clock tower
*** Old bridge
** Food
*** Bakery
*** Noodle bar
*** Fish stand
** Journal
*** Pictures
*** Names
*** Weather
@endmindmap`,
  },
  {
    id: "wbs",
    label: "工作分解图",
    english: "Work breakdown structure",
    code: `@startwbs
* Travel journal
** Plan
*** Choose places
*** Book the train
** Travel
*** Walk
*** Take pictures
*** Take notes
** Write
*** Sort pictures
*** Write the entries
@endwbs`,
  },
  {
    id: "network",
    label: "网络图",
    english: "Network diagram",
    code: `@startnwdiag
nwdiag {
  network home {
    address = "192.168.1.x/24"
    laptop [address = "192.168.1.10"];
    phone [address = "192.168.1.11"];
    server [address = "192.168.1.2"];
  }
  network pictures {
    address = "10.0.0.x/24"
    server [address = "10.0.0.2"];
    storage [address = "10.0.0.3"];
  }
}
@endnwdiag`,
  },
  {
    id: "wireframe",
    label: "界面线框图",
    english: "Wireframe (Salt)",
    code: `@startsalt
{+
  <b>New journal entry
  {/ <b>Text | Pictures | Map }
  {
    Name | "Evening at the harbour "
    Place | ^Harbour^
  }
  [X] Add the weather
  [ ] Share with friends
  { [Cancel] | [  Save  ] }
}
@endsalt`,
  },
  {
    id: "archimate",
    label: "企业架构图",
    english: "ArchiMate diagram",
    code: `@startuml
archimate #Business "Plan a journey" as plan <<business-process>>
archimate #Application "Journal" as journal <<application-component>>
archimate #Application "Map" as map <<application-service>>
archimate #Technology "Home server" as server <<technology-node>>

journal -up-> plan : supports
map -up-> plan : supports
server -up-> journal : runs
@enduml`,
  },
  {
    id: "sdl",
    label: "SDL 图",
    english: "SDL diagram",
    code: `@startuml
start
:Ticket request; <<input>>
:Look up the day; <<procedure>>
if (Tickets left?) then (yes)
  :Reserve a ticket; <<task>>
  :Send the ticket; <<output>>
else (no)
  :Send a regret; <<output>>
endif
stop
@enduml`,
  },
  {
    id: "ditaa",
    label: "ASCII 图",
    english: "Ditaa diagram",
    code: `@startditaa
+-----------+     +-----------+     +-----------+
| cBLU      |     | cGRE      |     | cYEL      |
|  Camera   +---->+  Journal  +---->+  Archive  |
|           |     |           |     |    {s}    |
+-----------+     +-----+-----+     +-----------+
                        |
                        v
                  +-----------+
                  | cPNK      |
                  |  Friends  |
                  +-----------+
@endditaa`,
  },
  {
    id: "ie",
    label: "数据模型图（IE）",
    english: "Information engineering",
    code: `@startuml
hide circle
skinparam linetype ortho

entity Journey {
  * id : number <<PK>>
  --
  * title : text
}
entity Place {
  * id : number <<PK>>
  --
  * journey_id : number <<FK>>
  name : text
}
entity Entry {
  * id : number <<PK>>
  --
  * place_id : number <<FK>>
  text : text
}

Journey ||--o{ Place
Place ||--o{ Entry
@enduml`,
  },
  {
    id: "er",
    label: "实体关系图（Chen）",
    english: "Entity relationship (Chen)",
    code: `@startchen
entity TRAVELLER {
  Name <<key>>
}
entity PLACE {
  Address <<key>>
}
relationship VISITS {
  Date
}
VISITS -1- TRAVELLER
VISITS -N- PLACE
@endchen`,
  },
  {
    id: "json",
    label: "JSON 数据图",
    english: "JSON data",
    code: `@startjson
{
  "journey": "Spring in the city",
  "days": 3,
  "places": [
    {"name": "Market hall", "rating": 4},
    {"name": "Harbour", "rating": 5}
  ],
  "tags": ["walk", "food", "music"]
}
@endjson`,
  },
  {
    id: "yaml",
    label: "YAML 数据图",
    english: "YAML data",
    code: `@startyaml
journey: Spring in the city
days: 3
places:
  - name: Market hall
    rating: 4
  - name: Harbour
    rating: 5
tags:
  - walk
  - food
  - music
@endyaml`,
  },
  {
    id: "ebnf",
    label: "EBNF 语法图",
    english: "EBNF grammar",
    code: `@startebnf
title A journal entry
entry = date, place, {sentence};
date = digit, digit, ".", digit, digit, ".";
place = letter, {letter};
sentence = place, {" ", place}, ("." | "!" | "?");
@endebnf`,
  },
  {
    id: "regex",
    label: "正则表达式图",
    english: "Regex diagram",
    code: `@startregex
title A date in the journal
\\d{4}-(0[1-9]|1[0-2])-[0-3]\\d
@endregex`,
  },
  {
    id: "math",
    label: "AsciiMath 公式",
    english: "AsciiMath equation",
    code: `@startmath
v = (sum_(i=1)^n s_i) / t
@endmath`,
  },
  {
    id: "latex",
    label: "LaTeX 公式",
    english: "LaTeX equation",
    code: `@startlatex
\\begin{aligned} v &= \\frac{s}{t} \\\\ s &= \\sum_{i=1}^{n} s_i \\end{aligned}
@endlatex`,
  },
  {
    id: "chart",
    label: "统计图（2026+）",
    english: "Chart (2026+)",
    code: `@startchart
title Steps and pages
h-axis [Mon, Tue, Wed, Thu, Fri]
v-axis 0 --> 20
bar "Steps (thousand)" [8, 11, 10, 15, 12] #5B8FF9
line "Pages" [2, 3, 2, 5, 4] #F6903D
legend right
@endchart`,
  },
  {
    id: "files",
    label: "文件目录树",
    english: "File tree",
    code: `@startfiles
/journal/2026/spring.md
/journal/2026/summer.md
/journal/pictures/bridge.png
/journal/pictures/harbour.png
/journal/maps/old-town.pdf
/journal/README.md
@endfiles`,
  },
]
