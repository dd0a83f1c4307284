/*
 * Runs a private CUPS spooler in a temporary folder, with a message bus and an IPP printer beside
 * it, and lets tests read back what reaches a queue. The constructor prepares folders and
 * settings, starts the spooler, adds Desk and Hall, and then brings up the driverless Lobby. A job
 * travels through the spooler to one of two shell scripts, which save it under jobs/<queue> as a
 * numbered PDF with an options file. nextJob waits for those numbers in turn, and m_jobs remembers
 * per queue how far it has come.
 */
#include "tests/support/print_server.h"

#include <csignal>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <sstream>
#include <stdexcept>
#include <thread>

namespace fs = std::filesystem;

namespace {

// Writes down what the last step of a job hears.
constexpr const char* kKeeper = R"(#!/bin/sh
[ $# = 0 ] && exit
cd "$(dirname "$0")/../../jobs/$PRINTER" && number=$(($(ls | grep -c options) + 1))
cat ${6:+"$6"} >$number.pdf
echo "copies=$4 $5" >part && mv part $number.options
)";

// The same for a printer without a driver, which gets attributes.
constexpr const char* kDriverlessKeeper = R"(#!/bin/sh
cd "$(dirname "$0")/../../jobs/Lobby" && number=$(($(ls | grep -c options) + 1))
cp "$1" $number.pdf
env | grep ^IPP_ | tr '\n' ' ' >part && mv part $number.options
)";

// One option of a printer description; "usual" is written as its default.
struct Choice {
    std::string keyword, usual;
    std::vector<std::string> choices;
};

constexpr int kBorder = 17; // points on each side that stay white, and twice as many at the foot

const std::vector<PrintServer::Paper> kOfficePapers = {{"A4", "", 595, 842}, {"A5", "", 420, 595}};

// Builds the text of a PPD: a fixed head, a block for each option, the size and printable area of
// each paper and, unless widest is 0, the limits for custom sizes. There must be at least one
// paper, because papers[0] supplies the defaults.
std::string description(std::vector<Choice> options, bool hasColor,
                        const std::vector<PrintServer::Paper>& papers = kOfficePapers, int narrowest = 200,
                        int widest = 612, int border = kBorder) {
    // Each round inserts at the front, so options[0] is the entry just added. PageSize ends up
    // first and PageRegion second, before the caller's options.
    for (const char* keyword : {"PageRegion", "PageSize"}) {
        options.insert(options.begin(), {keyword, papers[0].name, {}});
        for (const PrintServer::Paper& paper : papers)
            options[0].choices.push_back(paper.name + (paper.label.empty() ? "" : "/" + paper.label));
    }
    std::ostringstream text;
    text << "*PPD-Adobe: \"4.3\"\n*FormatVersion: \"4.3\"\n*FileVersion: \"1.0\"\n*LanguageVersion: English\n"
            "*PCFileName: \"KEEPER.PPD\"\n*Manufacturer: \"Keeper\"\n*Product: \"(Keeper)\"\n*ModelName: \"Keeper\"\n"
            "*ShortNickName: \"Keeper\"\n*NickName: \"Keeper\"\n*PSVersion: \"(3010.000) 0\"\n*LanguageLevel: \"3\"\n"
            "*cupsFilter2: \"application/vnd.cups-pdf application/pdf 0 -\"\n*ColorDevice: "
         << (hasColor ? "True\n" : "False\n");
    for (const Choice& option : options) {
        text << "*OpenUI *" << option.keyword << ": PickOne\n*Default" << option.keyword << ": " << option.usual
             << "\n*OrderDependency: 10 AnySetup *" << option.keyword << "\n";
        for (const std::string& choice : option.choices)
            text << "*" << option.keyword << " " << choice << ": \"\"\n";
        text << "*CloseUI: *" << option.keyword << "\n";
    }
    text << "*DefaultImageableArea: " << papers[0].name << "\n*DefaultPaperDimension: " << papers[0].name << "\n";
    // The area is given as left, bottom, right and top, measured from the lower left corner. A4
    // with a border of 17 gives "17 34 578 825".
    for (const auto& [name, label, width, height] : papers)
        text << "*ImageableArea " << name << ": \"" << border << " " << 2 * border << " " << width - border << " "
             << height - border << "\"\n*PaperDimension " << name << ": \"" << width << " " << height << "\"\n";
    if (widest == 0)
        return text.str();
    // With the default arguments a custom page may be 200 to 612 points wide and 200 to 1008 high.
    text << "*VariablePaperSize: True\n*MaxMediaWidth: " << widest << "\n*MaxMediaHeight: 1008\n*HWMargins: " << border
         << " " << 2 * border << " " << border << " " << border
         << "\n*CustomPageSize True: \"\"\n*ParamCustomPageSize Width: 1 points " << narrowest << " " << widest
         << "\n*ParamCustomPageSize Height: 2 points " << narrowest << " 1008\n";
    return text.str();
}

// Checks before it sleeps, so a condition that holds already costs no time. It throws after 1200
// pauses of 25 ms, which is 30 seconds plus the time that the checks take.
void waitUntil(const std::function<bool()>& isDone, const std::string& what) {
    for (int tries = 0; !isDone(); ++tries) {
        if (tries == 1200)
            throw std::runtime_error(what);
        std::this_thread::sleep_for(std::chrono::milliseconds(25));
    }
}

} // namespace

PrintServer& PrintServer::instance() {
    static PrintServer server;
    return server;
}

PrintServer::PrintServer() : m_home("lp", SIGTERM) {
    const std::string server = "127.0.0.1:" + std::to_string(m_port);
    // Set before the first command, because lpadmin, lpstat and the others inherit it and then
    // talk to this spooler instead of the system's.
    setenv("CUPS_SERVER", server.c_str(), 1);
    setenv("HOME", m_home.folder.c_str(), 1); // where lpoptions saves
    // The keeper scripts change into these folders and do not create them.
    for (const char* queue : {"Desk", "Hall", "Lobby"})
        fs::create_directories(m_home.folder / "jobs" / queue);
    startSpooler();

    addQueue("Desk", description({}, false));
    addQueue("Hall", description({{"InputSlot", "Auto", {"Auto", "Main", "2Tray", "Bypass"}},
                                  {"Duplex", "DuplexNoTumble", {"None", "DuplexNoTumble", "DuplexTumble"}},
                                  {"ColorModel", "RGB", {"Gray", "RGB"}}},
                                 true));
    startDriverless();
    run("lpadmin -d Desk");
}

PrintServer::~PrintServer() {
    // Each process is waited for before the next is stopped, and the folder goes last, when none
    // of them writes to it any more.
    for (const pid_t process : m_processes) {
        kill(process, SIGTERM);
        waitFor(process);
    }
    fs::remove_all(m_home.folder);
}

void PrintServer::startSpooler() {
    const std::string folder = m_home.folder;
    for (const char* name : {"cache", "state", "spool/tmp", "etc/ppd", "lib/backend"})
        fs::create_directories(m_home.folder / name);
    // ServerBin points to the private lib folder, so the system's own parts are linked into it.
    // The backend folder is a real one, because the keeper scripts go beside the linked "ipp".
    for (const char* name : {"daemon", "filter", "monitor", "notifier", "backend/ipp"})
        fs::create_symlink(fs::path("/usr/lib/cups") / name, m_home.folder / "lib" / name);
    std::ofstream(folder + "/lib/backend/keep") << kKeeper;
    std::ofstream(folder + "/lib/backend/keep_driverless") << kDriverlessKeeper;
    std::ofstream(folder + "/etc/cups-files.conf")
        << "ServerRoot " << folder << "/etc\nServerBin " << folder << "/lib\nCacheDir " << folder << "/cache\nStateDir "
        << folder << "/state\nRequestRoot " << folder << "/spool\nTempDir " << folder << "/spool/tmp\nAccessLog "
        << folder << "/access\nErrorLog " << folder << "/errors\nPageLog " << folder << "/pages\n";
    std::ofstream(folder + "/etc/cupsd.conf")
        << "Listen 127.0.0.1:" << m_port
        << "\nBrowsing No\nDefaultAuthType None\nWebInterface No\nMaxJobs 0\n<Location />\nAllow all\n</Location>\n"
           "<Policy default>\n<Limit All>\nAllow all\n</Limit>\n</Policy>\n";
    // The spooler runs these scripts under another user, who must be able to read and execute
    // them.
    for (const char* keeper : {"keep", "keep_driverless"})
        fs::permissions(m_home.folder / "lib/backend" / keeper, fs::perms(0755));
    m_home.giveAway();
    m_processes.push_back(m_home.start(
        "/usr/sbin/cupsd", {"-f", "-c", folder + "/etc/cupsd.conf", "-s", folder + "/etc/cups-files.conf"}));
    // The process exists some time before it listens, and lpadmin needs a spooler that answers.
    waitUntil([] { return std::system("lpstat -r 2>&1 | grep -q 'is running'") == 0; },
              "the spooler does not start: see " + m_home.log().string());
}

// It announces itself on a desktop's bus, and does not start without one.
void PrintServer::startDriverless() {
    const std::string bus = "unix:path=" + m_home.folder.string() + "/bus";
    m_processes.push_back(
        m_home.start("/usr/bin/dbus-daemon", {"--session", "--nofork", "--nopidfile", "--address=" + bus}));
    waitUntil([&] { return fs::exists(m_home.folder / "bus"); }, "the bus does not start");
    // The printer looks for the system bus, and this leads it to the private one. The variable is
    // unset once the printer has been started, so later commands do not inherit it.
    setenv("DBUS_SYSTEM_BUS_ADDRESS", bus.c_str(), 1);
    const std::string port = std::to_string(m_driverlessPort);
    m_processes.push_back(
        m_home.start("/usr/sbin/ippeveprinter", {"-r", "off", "-p", port, "-n", "localhost", "-2", "-f",
                                                 "application/pdf", "-d", (m_home.folder / "spool").string(), "-c",
                                                 (m_home.folder / "lib/backend/keep_driverless").string(), "Lobby"}));
    unsetenv("DBUS_SYSTEM_BUS_ADDRESS");
    const std::string uri = "ipp://localhost:" + port + "/ipp/print";
    waitUntil(
        [&] {
            // A full IPP answer is asked for because lpadmin, with the model "everywhere", builds
            // the queue from the attributes that the printer reports.
            return std::system(("ipptool -q " + uri + " get-printer-attributes.test >/dev/null 2>&1").c_str()) == 0;
        },
        "the driverless printer does not start");
    run("lpadmin -p Lobby -E -m everywhere -v " + uri);
    // PageSize among the options shows that the queue has its description.
    waitUntil([] { return std::system("lpoptions -p Lobby -l 2>/dev/null | grep -q PageSize") == 0; },
              "the driverless queue does not come");
}

// CUPS picks the backend by the scheme of the address, so keep:/Desk runs lib/backend/keep. The -E
// after -p enables the queue and lets it accept jobs.
void PrintServer::addQueue(const std::string& name, const std::string& description) const {
    const std::string file = m_home.folder / (name + ".ppd");
    std::ofstream(file) << description;
    run("lpadmin -p " + name + " -E -v keep:/" + name + " -P " + file);
}

// The parentheses send the output of all parts of a compound command to the log.
void PrintServer::run(const std::string& command) const {
    const std::string log = m_home.folder / "commands";
    if (std::system(("(" + command + ") >>" + log + " 2>&1").c_str()) != 0)
        throw std::runtime_error(command + " failed: see " + log);
}

// A border of 0 makes the whole sheet printable, and custom sizes begin at 20 points instead of
// 200. The job folder is made before the queue, so it is there for the first job.
void PrintServer::addPrinter(const std::string& name, const std::vector<Paper>& papers, int widest) {
    constexpr int kNarrowest = 20, kNoBorder = 0;
    fs::create_directories(m_home.folder / "jobs" / name);
    m_home.giveAway();
    addQueue(name, description({}, true, papers, kNarrowest, widest, kNoBorder));
}

// The job folder and the count in m_jobs stay, so a printer added again under this name goes on
// with the next number, as the keeper script does.
void PrintServer::removePrinter(const std::string& name) {
    run("lpadmin -x " + name);
}

// A new queue starts at 0 in the map, so the first call waits for 1.options. The keeper scripts
// write the PDF first and then rename the finished options file into place, so both are complete
// once that file exists.
PrintedJob PrintServer::nextJob(const std::string& queue) {
    const std::string number = std::to_string(++m_jobs[queue]);
    const fs::path folder = m_home.folder / "jobs" / queue;
    waitUntil([&] { return fs::exists(folder / (number + ".options")); }, queue + " gets no job " + number);
    std::ifstream options(folder / (number + ".options"));
    return {folder / (number + ".pdf"), std::string(std::istreambuf_iterator<char>(options), {})};
}

// Looks once and does not wait. After two calls of nextJob it checks that 3.options is absent; a
// queue never asked about is checked for 1.options.
bool PrintServer::isIdle(const std::string& queue) const {
    const auto asked = m_jobs.find(queue);
    const int next = asked == m_jobs.end() ? 1 : asked->second + 1;
    return !fs::exists(m_home.folder / "jobs" / queue / (std::to_string(next) + ".options"));
}
