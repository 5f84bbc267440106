/** A kind of fence that is drawn. */
interface Diagram {
  /** Names its place among the entries of the menu that inserts one. */
  menuPlace: number
  /** Among the icons of languages. */
  icon: string
  /** Other names of the language. */
  names?: readonly string[]
  /** Of files that hold nothing else; the language's own name if there are no others. */
  extensions?: readonly string[]
  /** Whom drawing it asks for something: nobody, the addresses that its source names, or a server in any case. */
  asks: "nobody" | "named" | "server"
  /** What a new one begins with. */
  sample: string
}

/**
 * Checked with satisfies instead of a type annotation, so that each entry must fit Diagram while
 * the keys stay literal for the union below. The order of entries is free, as menuPlace carries
 * the order of the menu: katex has 1 and abc 2, though they stand last. Places run from 1 to 8
 * without a duplicate, so a new entry in the middle means renumbering those behind it. Samples
 * start at the left margin because blanks inside a template literal are part of the text. The
 * formula needs String.raw, or the backslash sequences of its commands would be read as escapes.
 */
const table = {
  mermaid: {
    menuPlace: 3,
    icon: "mermaid",
    names: ["mmd"],
    extensions: ["mmd", "mermaid"],
    asks: "named",
    sample: `sequenceDiagram
    actor Traveller
    participant Map
    participant Museum
    participant Journal
    Traveller->>Map: Where is the museum?
    Map-->>Traveller: Ten minutes along the river
    Traveller->>Museum: One ticket, please
    alt Open
        Museum-->>Traveller: Welcome
        Traveller->>Journal: Sketch the favourite picture
    else Closed
        Museum-->>Traveller: Come back tomorrow
        Note over Traveller,Journal: A good day for the park
    end
    Journal-->>Traveller: One more page`,
  },
  plantuml: {
    menuPlace: 5,
    icon: "uml",
    names: ["puml"],
    extensions: ["puml", "plantuml"],
    asks: "server",
    sample: `@startuml
skinparam backgroundColor transparent
skinparam shadowing false
skinparam roundCorner 8
skinparam class {
  BackgroundColor #EEF4FF
  BorderColor #5B8FF9
  ArrowColor #6B7686
}
hide empty methods

class Journey {
  title : String
  start : Date
}
class Place {
  name : String
  rating : Integer
}
class Entry {
  text : String
  writtenAt : Date
}

Journey "1" o-- "1..*" Place
Place "1" --> "0..*" Entry
@enduml`,
  },
  graphviz: {
    menuPlace: 6,
    icon: "graphviz",
    names: ["dot"],
    extensions: ["dot", "gv"],
    asks: "named",
    sample: `digraph Walk {
  rankdir=LR
  bgcolor="transparent"
  node [shape=box, style="rounded,filled", fillcolor="#dbe9ff", color="#5b8ff9", fontname="sans-serif"]
  edge [color="#8a94a6", fontname="sans-serif", fontsize=11]

  station [label="Station"]
  market [label="Market hall"]
  bridge [label="Old bridge"]
  museum [label="Museum", fillcolor="#ffe9d1", color="#f6903d"]
  harbour [label="Harbour", shape=ellipse, fillcolor="#d8f3e3", color="#3bb273"]
  journal [label="Journal", shape=note, fillcolor="#fff6cc", color="#d4a72c"]

  station -> market [label="10 min"]
  market -> bridge
  bridge -> museum [label="when it rains"]
  bridge -> harbour
  museum -> journal
  harbour -> journal
}`,
  },
  flowchart: {
    menuPlace: 7,
    icon: "chart",
    asks: "nobody",
    sample: `start=>start: Leave the station
rain=>condition: Is it raining?
museum=>operation: Visit the museum
coffee=>operation: Warm up with a coffee
harbour=>operation: Walk to the harbour
journal=>operation: Write the journal
home=>end: Take the night train

start->rain
rain(yes)->museum->coffee->journal
rain(no)->harbour->journal
journal->home`,
  },
  mindmap: {
    menuPlace: 4,
    icon: "chart",
    asks: "named",
    sample: `# A walk through the city
## Old town
### Sights
- Market hall
- Clock tower
### Food
- Bakery by the bridge
- Noodle bar
## Harbour
### Morning
- Fish auction
- Lighthouse
### Evening
- Ferry at sunset
- Music on the pier
## Journal
### Pictures
- Doors and signs
- People at work
### Notes
- Names of streets
- Overheard sentences`,
  },
  echarts: {
    menuPlace: 8,
    icon: "chart",
    asks: "named",
    sample: `{
  "title": {"text": "A week in the city", "subtext": "Steps and pages written"},
  "color": ["#5b8ff9", "#f6903d"],
  "tooltip": {"trigger": "axis"},
  "legend": {"top": 8, "right": 16},
  "grid": {"top": 80, "left": 56, "right": 48, "bottom": 32},
  "xAxis": {"type": "category", "data": ["Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"]},
  "yAxis": [
    {"type": "value", "name": "Steps"},
    {"type": "value", "name": "Pages"}
  ],
  "series": [
    {
      "name": "Steps",
      "type": "bar",
      "data": [8200, 11400, 9600, 15300, 12100, 18700, 7400],
      "itemStyle": {"borderRadius": [4, 4, 0, 0]}
    },
    {"name": "Pages", "type": "line", "smooth": true, "yAxisIndex": 1, "data": [2, 3, 2, 5, 4, 6, 8]}
  ]
}`,
  },
  katex: {
    menuPlace: 1,
    icon: "tex",
    asks: "nobody",
    sample: String.raw`\begin{aligned}
S_{\text{place}} &= 0.5\,v + 0.3\,f + 0.2\,q \\
S_{\text{harbour}} &= 0.5 \times 9 + 0.3 \times 7 + 0.2 \times 8 = 8.2
\end{aligned}`,
  },
  abc: {
    menuPlace: 2,
    icon: "music",
    asks: "nobody",
    sample: `X:1
T:Along the River
C:Travel journal
M:4/4
L:1/8
Q:1/4=96
K:C
"C"C2 E2 G2 E2|"F"A2 c2 A4|"G"G2 B2 d2 B2|"C"c4 G4|
"Am"A2 c2 e2 c2|"F"f2 e2 c4|"G"d2 B2 G2 B2|"C"c8|]`,
  },
} satisfies Record<string, Diagram>

/**
 * Derived from the keys, so a new entry widens this union by itself, and a record typed by it
 * stops compiling until it covers the new language. Other names are no members: "graphviz" is one,
 * "dot" is not, and looking up "dot" in the record below finds nothing, so an alias has to be
 * resolved to its language first. That record is the same object under a wider type, through which
 * the optional names and extensions can be read on every entry, also on those like flowchart that
 * leave them out. Its being read-only holds for the compiler alone and does not freeze anything at
 * run time.
 */
export type DiagramLanguage = keyof typeof table

/** All of them by their languages. The compiler leads whoever adds one to its renderer and its texts. */
export const diagrams: Readonly<Record<DiagramLanguage, Diagram>> = table
