// The page sizes on offer: those of the model and those that the user has made, as the registry keeps them
#include "driver/sdk_driver.h"
#include "driver/tagdefs/page_size.h"
#include "platform/isis.h"
#include "sdklib/localisation.h"
#include "sdklib/setscan_ini.h"
#include <algorithm>

static constexpr const char *Letter = "Letter - 8.5 x 11 in", *A4 = "A4 - 210 x 297 mm";

static bool EqualsInAnyCase(const std::string& left, const std::string& right) {
    return lstrcmpiA(left.c_str(), right.c_str()) == 0;
}
static std::vector<SDKChoiceAsciiEntryC> AsEntries(const std::vector<StoredPageSize>& sizes) {
    std::vector<SDKChoiceAsciiEntryC> entries;
    entries.reserve(sizes.size());
    for (const StoredPageSize& size : sizes)
        entries.push_back({size.name, static_cast<int>(size.width), static_cast<int>(size.length)});
    return entries;
}
// Sizes that are too wide for the scanner are on offer only where pages may be turned.
static std::vector<StoredPageSize> Usable(Driver& driver, std::vector<StoredPageSize> sizes) {
    std::erase_if(sizes, [&](const StoredPageSize& size) { return size.rotated && !driver.m_bRotatedPageSizes; });
    return sizes;
}

PageSizeStore PageSizeC::GetStore() const { return PageSizeStore(driver.GetScannerKeyName()); }

std::shared_ptr<const PageSizeC::Sizes> PageSizeC::GetSizes() {
    {
        const std::lock_guard lock(m_Lock);
        if (m_Sizes && !m_Sizes->empty()) return m_Sizes;
    }
    Offer(SeedStore());
    return ReadSizes();
}
// Those of the model stay on offer, even if the registry has not taken them.
std::shared_ptr<const PageSizeC::Sizes> PageSizeC::ReadSizes() {
    std::shared_ptr<const Sizes> offered;
    {
        const std::lock_guard lock(m_Lock);
        offered = m_Sizes;
    }
    Sizes sizes = GetStore().Read();
    for (const StoredPageSize& size : *offered) // in the order of their places
        if (!size.custom && std::ranges::count(sizes, size.name, &StoredPageSize::name) == 0)
            sizes.insert(sizes.begin() + std::min<size_t>(size.index, sizes.size()), size);
    return Offer(sizes);
}
std::shared_ptr<const PageSizeC::Sizes> PageSizeC::Offer(const Sizes& sizes) {
    auto usable = std::make_shared<const Sizes>(Usable(driver, sizes));
    ChoiceTexts texts = AsEntries(*usable);
    const std::lock_guard lock(m_Lock);
    m_Texts = std::move(texts);
    return m_Sizes = std::move(usable);
}

static Rational ScannerLimit(int pixels, ResolutionC& resolution, const Rational& inches) {
    return std::min(inches, Rational(pixels, resolution.GetChoice().GetLong(Choice::Last)));
}
// "A4", "B5" and their kin are metric.
static bool IsMetric(const std::string& name) {
    return name.size() > 1 && name[0] >= 'A' && name[0] <= 'C' && name[1] >= '0' && name[1] <= '9';
}
// The other name of a size that has two
static const char* FindAlias(Driver& driver, const std::string& name) {
    for (const PageSizeAlias& alias : driver.GetPageSizeAliasTable()) {
        if (name == alias.name) return alias.otherName;
        if (name == alias.otherName) return alias.name;
    }
    return nullptr;
}
// The model's sizes come first and come back when they were deleted. The user's own are left alone.
PageSizeC::Sizes PageSizeC::SeedStore() {
    const Rational width = ScannerLimit(driver.m_lMaxWidthPixels, driver.XResolution, driver.m_MaxWidth);
    const Rational length = ScannerLimit(driver.m_lMaxLengthPixels, driver.YResolution, driver.m_MaxLength);
    PageSizeStore store = GetStore();
    const Sizes known = store.Read();
    Sizes ofModel;
    for (const SDKChoiceAsciiEntryC& page : driver.m_pPaperSizes) {
        const auto stored = std::ranges::find(known, page.text, &StoredPageSize::name);
        const bool isKnown = stored != known.end();
        const char* const alias = FindAlias(driver, page.text);
        StoredPageSize size{.name = page.text,
                            .width = static_cast<unsigned>(page.value),
                            .length = static_cast<unsigned>(page.second),
                            .units = IsMetric(page.text) ? 2 : 1,
                            .partner = alias     ? alias
                                       : isKnown ? stored->partner
                                                 : "",
                            .index = static_cast<int>(ofModel.size())};
        if (page.text == PageSizeC::Maximum) {
            size.width = PackRational16(width.num, width.den);
            size.length = PackRational16(length.num, length.den);
        }
        size.rotated = width < UnpackRational16(size.width);
        if (!isKnown || *stored != size) store.Save(size);
        ofModel.push_back(size);
    }
    return ofModel;
}

Choice PageSizeC::OwnChoice() {
    const auto sizes = GetSizes();
    const auto isListed = [&](const std::string& name) {
        return std::ranges::count(*sizes, name, &StoredPageSize::name) != 0;
    };
    std::string name = GetDefaultName();
    if (!isListed(name)) name = driver.m_PaperSizeDefault.text; // the user has deleted his, or never had it
    const std::lock_guard lock(m_Lock);
    return Texts(m_Texts, isListed(name) ? name : sizes->front().name);
}
std::string PageSizeC::GetDefaultName() {
    if (!driver.IsTwainHost()) return driver.DefaultPageSize.Read(0);
    const int language = isis::GetLanguage();
    return language == 1033 || language == 4105 ? Letter : A4; // English, in the United States and in Canada
}
std::string PageSizeC::GetChoiceAscii(int entry, unsigned mask) {
    return IsCustom(entry) ? GetChoice().GetAscii(entry) : TextTag::GetChoiceAscii(entry, mask);
}

StoredPageSize PageSizeC::At(int index) {
    const auto sizes = GetSizes();
    return index >= 0 && index < static_cast<int>(sizes->size()) ? (*sizes)[index] : StoredPageSize{.units = 0};
}
bool PageSizeC::IsRotated(int index) { return At(index).rotated; }
bool PageSizeC::IsCustom(int index) { return At(index).custom; }
int PageSizeC::GetUnits(int index) { return At(index).units; }

template <class Equal>
static int IndexOf(const std::vector<StoredPageSize>& sizes, const std::string& name, Equal equal) {
    const auto found = std::ranges::find_if(sizes, [&](const StoredPageSize& size) { return equal(size.name, name); });
    return found == sizes.end() ? -1 : static_cast<int>(found - sizes.begin());
}
int PageSizeC::FindPageSize(const std::string& name) { return IndexOf(*GetSizes(), name, std::equal_to()); }
int PageSizeC::GetCurrentIndex() { return IndexOf(*GetSizes(), GetAscii(), EqualsInAnyCase); }
std::string PageSizeC::GetVsName(const std::string& name) {
    return At(IndexOf(*GetSizes(), name, EqualsInAnyCase)).partner;
}

bool PageSizeC::IsReservedName(const std::string& name) {
    const auto isTaken = [&](const std::string& by) {
        return EqualsInAnyCase(name, by) || EqualsInAnyCase(name, Translate(&driver, by));
    };
    const auto sizes = GetSizes();
    return isTaken(Automatic) ||
           std::ranges::any_of(*sizes, [&](const StoredPageSize& size) { return !size.custom && isTaken(size.name); });
}
int PageSizeC::GetMaxCustomCount() { return ReadSetscanNumber(driver, "CustomPageSizeMaxCount", 100); }

int PageSizeC::SavePageSize(const StoredPageSize& size) {
    GetSizes(); // before the user's own, which is then not the only one
    const int result = GetStore().Save(size);
    if (result == ERROR_SUCCESS) ReadSizes();
    return result;
}
std::string PageSizeC::BuildRotatedName(const std::string& name) {
    return name + " " + Translate(&driver, "(Rotated)");
}
int PageSizeC::SetVsName(const std::string& name, const std::string& partner) {
    return GetStore().SetPartner(name, partner);
}

int PageSizeC::DeletePageSize(const std::string& name) {
    const bool isCurrent = name == GetAscii();
    const int place = std::max(At(FindPageSize(name)).index, 0);
    const std::string partner = GetVsName(name);
    PageSizeStore store = GetStore();
    if (const int result = store.Delete(name)) return result;
    if (!partner.empty()) store.SetPartner(partner, "");

    Sizes others = *GetSizes();
    std::erase_if(others, [&](const StoredPageSize& size) { return size.name == name; });
    Offer(others);
    const auto sizes = ReadSizes();
    if (isCurrent && sizes->empty())
        SetDefaultOne();
    else if (isCurrent)
        SetAscii((*sizes)[std::min<size_t>(place, sizes->size() - 1)].name);
    return ERROR_SUCCESS;
}
int PageSizeC::DeleteAllPageSizes() {
    if (const int result = GetStore().DeleteAll()) return result;
    Offer({});
    SetDefaultOne(); // those of the model come back
    return ERROR_SUCCESS;
}

// Before a scanner is set up there are only the sizes of the model that has been chosen.
Choice DefaultPageSizeC::OwnChoice() {
    if (driver.m_bDeviceInitialized && m_Sizes.empty())
        m_Sizes = Usable(driver, PageSizeStore(driver.GetScannerKeyName()).Read());
    if (!m_Sizes.empty()) return Texts(AsEntries(m_Sizes), Read(0));

    const Choice scanners = driver.Config_1.GetChoice();
    const int model = scanners.kind == ChoiceKind::List ? scanners.FindAscii(driver.Config_1.GetAscii()).value : 0;
    const bool otherModel = model > 0 && model != driver.m_nModelStringId;
    if (otherModel) driver.m_nModelStringId = model;
    if (otherModel || driver.m_pPaperSizes.empty()) driver.BuildPaperSizeTable();
    return Texts(driver.m_pPaperSizes, ReadSetscanText(driver, "DefaultPageSize", driver.m_PaperSizeDefault.text));
}
void DefaultPageSizeC::WriteOwn(int index, const std::string& name) {
    Store(index, name);
    WriteSetscanTexts(driver, {{"DefaultPageSize", name}});
}
bool DefaultPageSizeC::IsCustom(int index) const {
    return index >= 0 && index < static_cast<int>(m_Sizes.size()) && m_Sizes[index].custom;
}
std::string DefaultPageSizeC::GetChoiceAscii(int entry, unsigned mask) {
    return IsCustom(entry) ? GetChoice().GetAscii(entry) : TextTag::GetChoiceAscii(entry, mask);
}
